/**
 * Takes the place of a library that reads number and date formats such as `{count, number, ::compact-short}`. No text
 * of the client has one, and the library would be part of the first screen.
 */
function refuse(skeleton) {
  throw new Error(`No text may have the format "::${skeleton}". See build/no-skeletons.mjs.`);
}

export { refuse as parseDateTimeSkeleton, refuse as parseNumberSkeleton, refuse as parseNumberSkeletonFromString };

import { resolutionValues, type Resolution } from '../enums/index.ts';

const rank = (resolution: string) => resolutionValues.indexOf(resolution as Resolution);

/** Returns the wanted resolution, or the limit if that is lower. */
export function capResolution<Wanted extends string | undefined>(wanted: Wanted, limit?: Resolution) {
  return wanted && limit && rank(wanted) > rank(limit) ? limit : wanted;
}

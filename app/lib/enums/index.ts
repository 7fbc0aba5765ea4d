/** Fixed lists of values, such as the client's languages and the types of displays. */
export * from './accounts.ts';
export * from './announcements.ts';
export * from './box-setup.ts';
export * from './features.ts';
export * from './locales.ts';
export * from './mac-versions.ts';
export * from './polls.ts';
export * from './rooms.ts';
export * from './streaming.ts';
export * from './video-config.ts';

export { default } from '../../announcements.ts';

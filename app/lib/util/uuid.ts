/** A random id. `crypto.randomUUID` is missing in a page over plain HTTP, and the package does without it. */
export { v4 as uuid } from 'uuid';

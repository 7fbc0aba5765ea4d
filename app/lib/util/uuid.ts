/** Creates a random id. Unlike `crypto.randomUUID`, this package also works in pages over plain HTTP. */
export { v4 as uuid } from 'uuid';

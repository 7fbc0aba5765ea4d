import { stringify } from 'qs';

/** `scopes[]=drive&scopes[]=mail`: lists in the form that the backend reads. */
export const serializeQueryParams = (parameters: Record<string, unknown>) =>
  stringify(parameters, { arrayFormat: 'brackets' });

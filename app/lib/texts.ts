import type catalogue from '../../translations/en-us.json';

type Catalogue = typeof catalogue;

/** Every key of the message catalogue, so that a text nobody wrote doesn't compile. */
export type TextKey = {
  [Namespace in Extract<keyof Catalogue, string>]: `${Namespace}.${Extract<keyof Catalogue[Namespace], string>}`;
}[keyof Catalogue];

export type TextArguments = Record<string, unknown>;

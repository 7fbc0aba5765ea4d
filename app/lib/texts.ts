import type catalogue from '../../translations/en-us.json';

type Catalogue = typeof catalogue;

/** All keys of the texts. With this type, a key without a text doesn't compile. */
export type TextKey = {
  [Namespace in Extract<keyof Catalogue, string>]: `${Namespace}.${Extract<keyof Catalogue[Namespace], string>}`;
}[keyof Catalogue];

export type TextArguments = Record<string, unknown>;

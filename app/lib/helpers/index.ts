/** Small pure functions for templates. */
import { htmlSafe } from '@ember/template';

type Market = string | null | undefined;

export const bool = (value: unknown) => Boolean(value);

export const formatHours = (minutes: unknown) => (typeof minutes === 'number' ? Math.trunc(minutes / 60) : undefined);
export const formatMinutes = (minutes: unknown) => (typeof minutes === 'number' ? minutes % 60 : undefined);

/** Chooses between the words for a company and those for a school. */
export const market = (name: Market, education: string, corporate: string) =>
  name === 'corporate' ? corporate : education;

export const repeat = (times: number) => Array.from({ length: times }, (_, index) => index + 1);
export const subtract = (first: number, ...others: number[]) => others.reduce((rest, other) => rest - other, first);
export const sum = (...numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

export const titleCase = (text?: string | null) =>
  text?.replace(/\w\S*/g, (word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase());

export const truncate = (text: string, length = 20) => (text.length > length ? `${text.slice(0, length)}...` : text);

type Styles = Record<string, string | number>;

const declaration = (property: string, value: string | number) => `${property}: ${value};`;

/**
 * Returns the text of a `style` attribute: `{{makeStyle "width" this.width}}`, or
 * `{{makeStyle width=this.width height=this.height}}`.
 */
export function makeStyle(...args: (string | number | null | undefined | Styles)[]) {
  const [property, value] = args;
  if (property && typeof property === 'string' && (typeof value === 'string' || typeof value === 'number')) {
    return htmlSafe(declaration(property, value));
  }
  const styles = args.find((arg) => typeof arg === 'object' && arg !== null) ?? {};
  return htmlSafe(
    Object.entries(styles)
      .map(([name, entry]) => declaration(name, entry))
      .join(''),
  );
}

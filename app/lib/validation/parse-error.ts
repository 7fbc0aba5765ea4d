interface Expectation {
  /** The expected value, such as "a string". */
  label: string;
  /** The reason why the value doesn't fit. */
  cause?: ParseError;
}

/** Says where and why a value from outside is wrong. */
export default class ParseError {
  static readonly MAX_RECEIVED_LENGTH = 50;

  private constructor(
    public path: string[],
    readonly received: unknown,
    readonly errors: Expectation[],
  ) {}

  static simpleError(received: unknown, label: string) {
    return new ParseError([], received, [{ label }]);
  }

  static empty(received: unknown) {
    return new ParseError([], received, []);
  }

  static label(label: string, cause: ParseError) {
    return new ParseError([], cause.received, [{ label, cause }]);
  }

  /** Adds the name of the surrounding field to the path of the error and its causes. */
  prefix(element: string): this {
    this.path.unshift(element);
    for (const { cause } of this.errors) cause?.prefix(element);
    return this;
  }

  comparePaths(other: ParseError) {
    if (this.path.length !== other.path.length) return this.path.length - other.path.length;
    for (const [index, element] of this.path.entries()) {
      const order = element.localeCompare(other.path[index] ?? '');
      if (order !== 0) return order;
    }
    return 0;
  }

  /**
   * Joins two errors at the same place. Of errors at different places, this keeps the one with the shorter path, or
   * else the first in the alphabet.
   */
  combine(other: ParseError): ParseError {
    const order = this.comparePaths(other);
    if (order < 0) return this;
    if (order > 0) return other;
    return new ParseError(this.path, this.received, [...this.errors, ...other.errors]);
  }

  display(depth = 0): string {
    const indentation = '  '.repeat(depth);
    const name = ['data', ...this.path].join('.');
    const reasons = this.errors.flatMap(({ label, cause }) =>
      cause ? [`${indentation}it is not ${label} because:`, cause.display(depth + 1)] : [],
    );
    return [`${indentation}${name} is invalid. ${this.prettyExpectedString}`, ...reasons].join('\n');
  }

  get prettyExpectedString() {
    const labels = this.errors.map(({ label }) => label);
    const last = labels.pop();
    if (last === undefined) return `We found ${this.prettyReceived}.`;
    const expected = labels.length > 0 ? `${labels.join(', ')} or ${last}` : last;
    return `We expected ${expected} but found ${this.prettyReceived} instead.`;
  }

  get prettyReceived() {
    const text = this.serialised;
    const limit = ParseError.MAX_RECEIVED_LENGTH;
    return text.length > limit ? `${text.slice(0, limit)}...` : text;
  }

  private get serialised() {
    try {
      // `JSON.stringify` returns undefined for undefined and for functions. The error then says "undefined".
      return (JSON.stringify(this.received) as string | undefined) ?? 'undefined';
    } catch {
      return typeof this.received;
    }
  }
}

type Messages = string | string[] | null | undefined;

const sourceOf = (attribute: string) =>
  attribute === 'base'
    ? { source: { pointer: '/data' }, title: 'Invalid Document' }
    : { source: { pointer: `/data/attributes/${attribute}` }, title: 'Invalid Attribute' };

/**
 * Turns the backend's errors into the form that the record store reads. The backend sends messages for each attribute
 * of a record, or only messages.
 */
export function errorsHashToArray(errors?: Record<string, Messages> | Messages) {
  const byAttribute = typeof errors === 'string' || Array.isArray(errors) ? { base: errors } : (errors ?? {});
  return Object.entries(byAttribute).flatMap(([attribute, messages]) =>
    [messages ?? []].flat().map((detail) => ({ detail, ...sourceOf(attribute) })),
  );
}

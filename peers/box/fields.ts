import type { Request } from './subject.ts';
import { Refusal, type Fields } from './types.ts';

function kindOf(value: unknown) {
  if (Array.isArray(value)) return 'list';
  return typeof value === 'object' && value ? 'record' : typeof value;
}

/**
 * Refuses a request with missing, wrong or unknown fields. The box never guesses what a client means, so that mistakes
 * in the client are noticed.
 */
export function checkFields({ may, must }: Pick<Request, 'may' | 'must'>, { request_id: _, ...data }: Fields) {
  if (may === 'anything') return;
  const known = { ...must, ...may };
  const wrong = Object.keys({ ...must, ...data }).find((key) => kindOf(data[key]) !== known[key]);
  if (wrong) throw new Refusal('parameters', { remark: `${wrong}: ${known[wrong] ?? 'nothing'} expected` });
}

import type { Request } from './subject.ts';
import { Refusal, type Fields } from './types.ts';

function kindOf(value: unknown) {
  if (Array.isArray(value)) return 'list';
  return typeof value === 'object' && value ? 'record' : typeof value;
}

/** A request that isn't written as agreed is refused, even where one could guess what was meant: clients must learn. */
export function checkFields({ may, must }: Pick<Request, 'may' | 'must'>, { request_id: _, ...data }: Fields) {
  if (may === 'anything') return;
  const known = { ...must, ...may };
  const wrong = Object.keys({ ...must, ...data }).find((key) => kindOf(data[key]) !== known[key]);
  if (wrong) throw new Refusal('parameters', { remark: `${wrong}: ${known[wrong] ?? 'nothing'} expected` });
}

import { tryParseJson } from '../../../lib/util/tryParseJson.ts';
import type { Data } from '../../../services/cloud/request.ts';

/** Why a sign-in has failed: the request that failed, or the district in which the user must first choose a school. */
export interface Refusal {
  body?: string;
  error?: string;
  search_clever_district_id?: string | null;
  clever_partial_id?: string | null;
}

interface Explanation {
  /** The backend's error text. */
  error: string;
  isUnconfirmed: boolean;
  /** The parameters with which the identity provider signs the user out again. */
  sessionParams?: Data | null;
}

/** The backend's exact text for users who haven't confirmed their e-mail address. */
const UNCONFIRMED = 'You have to confirm your email address before continuing.';

/** Reads the backend's answer to a refused sign-in. Its body may be anything, because a proxy could have answered. */
export function explain({ body }: Refusal = {}): Explanation {
  const { error, session_params } = (tryParseJson(body || '{}') ?? {}) as { error?: unknown; session_params?: Data };
  const text = typeof error === 'string' ? error : '';
  return { error: text, isUnconfirmed: text === UNCONFIRMED, sessionParams: session_params };
}

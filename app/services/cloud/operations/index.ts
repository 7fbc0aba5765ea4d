/*
 * Merges the request tables into one and turns each row into a method of the client. A call runs
 * the row with the client and the caller's arguments, awaits the description that it returns, and
 * passes this to `doApiRequest`. The mapped types derive each method's arguments and reply from
 * its row.
 */
import type Owner from '@ember/owner';
import CloudClient from '../client.ts';
import type { ApiRequest } from '../request.ts';
import { accounts } from './accounts.ts';
import { alerts } from './alerts.ts';
import { boxSetup } from './box-setup.ts';
import { content } from './content.ts';
import { rooms } from './rooms.ts';

/** The simple requests to the API. Each row describes one request, and `CloudClient` sends it. */
const OPERATIONS = { ...accounts, ...alerts, ...boxSetup, ...content, ...rooms };

/**
 * `never[]` lets rows with different parameter types all fit this one type.
 */
export type Row = (cloud: CloudClient, ...args: never[]) => ApiRequest | Promise<ApiRequest>;

type ReplyOf<Request> = Awaited<Request> extends ApiRequest<infer Reply> ? Reply : never;

type Operations = {
  [Name in keyof typeof OPERATIONS]: (typeof OPERATIONS)[Name] extends (
    cloud: CloudClient,
    ...args: infer Args
  ) => infer Request
    ? (...args: Args) => Promise<ReplyOf<Request>>
    : never;
};

/** Adds a method for each row to `CloudClient`, such as `cloud.favouriteRoom(id)`. */
class ApiClient extends CloudClient {
  constructor(owner: Owner) {
    super(owner);
    for (const [name, row] of Object.entries<Row>(OPERATIONS)) {
      const call = async (...args: never[]) => this.doApiRequest(await row(this, ...args));
      // An own property of the instance, so it hides an inherited method of the same name.
      Object.defineProperty(this, name, { value: call, configurable: true, writable: true });
    }
  }
}

export default ApiClient as unknown as new (owner: Owner) => ApiClient & Operations;

/*
 * Lists organisations and looks one up by its exact id, both through open routes. The list is
 * narrowed by one query parameter at most and then cut into pages by paged. The records come from
 * the seeds, and nothing here changes them.
 */
import { found, paged } from '../../reply.ts';
import type { Call, Subject } from '../../subject.ts';
import { organisations } from './seeds.ts';

export interface Organisation {
  id: string;
  name: string;
  subdomain: string;
  auth_type: string;
  market: 'education' | 'corporate';
  country: string;
  [setting: string]: unknown;
}

declare module '../../state.ts' {
  interface Data {
    organisations: Organisation[];
  }
}

/** Finds schools by their short name, by a part of their name, or by the e-mail address of one of their users. */
function search({ state, query }: Call) {
  const { organisations, accounts } = state.data;
  const [subdomain, username, district] = ['subdomain', 'username', 'clever_district_id'].map((key) => query.get(key));
  // Collected once ahead of the filter, so that each organisation needs just a set lookup. Without
  // a username it stays empty.
  const byAccount = new Set(
    accounts
      .filter(({ user }) => username && user.email.includes(username.toLowerCase()))
      .map((one) => one.organisation_id),
  );
  const matches = organisations.filter((organisation) => {
    // The first parameter present decides: subdomain, then username, then district. A subdomain
    // must match whole, while the username 'cedar' also finds names that contain it, such as Cedar
    // Hill School and Cedar Vale School.
    if (subdomain) return organisation.subdomain === subdomain.toLowerCase();
    if (username)
      return byAccount.has(organisation.id) || organisation.name.toLowerCase().includes(username.toLowerCase());
    // The district's value isn't compared; its presence selects by auth_type. With no parameter,
    // all organisations match.
    return district ? organisation.auth_type === 'clever' : true;
  });
  const { items, meta } = paged(matches, query);
  return { organisations: items, meta };
}

export default {
  seed: () => ({ organisations: organisations() }),
  openRoutes: {
    'GET organisations': search,
    'GET organisations/:id': ({ state, params }) => ({
      organisation: found(state.data.organisations.find(({ id }) => id === params.id)),
    }),
  },
} satisfies Subject;

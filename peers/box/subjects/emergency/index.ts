import type { Subject } from '../../subject.ts';
import { Refusal } from '../../types.ts';

/** The part of an emergency that displays show, and the id of the user who raised it. */
export interface Alert {
  id: string;
  user_id: string | null;
  message: string;
  splash_url: string;
}

declare module '../../room.ts' {
  interface State {
    emergency: Alert | null;
  }
}

interface Entry {
  id: string;
  ip_address: string | null;
  result?: string;
}

export default {
  state: () => ({ emergency: null }),
  web: {
    // Any client with the emergency's token may send this, also when another user has raised or ended the emergency.
    'POST emergency': (box, { body: { box_list, emergency_id, emergency_token, is_cancelled } }) => {
      const emergency = box.alertOf(String(emergency_id), String(emergency_token));
      if (!emergency) throw new Refusal('unauthenticated');
      if (!is_cancelled) box.room.set({ emergency });
      else if (box.room.state.emergency?.id === emergency.id) box.room.set({ emergency: null });
      const { hostname } = new URL(box.url);
      const results = (box_list as Entry[]).map(({ id, ip_address, result }) => ({
        id,
        result: ip_address === hostname ? 'active' : (result ?? 'unknown'),
      }));
      return { box_list: results };
    },
  },
} satisfies Subject;

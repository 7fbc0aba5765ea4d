/*
 * Keeps video playlists and lets their owners list, save and delete them. The handlers find
 * playlists through playlistsOf, which compares the owner's e-mail address, so callers reach just
 * their own and guests are refused with 403. Both ways of saving end in change, which stores the
 * new content, pushes the sync event and answers with the client's form of the playlist. Addresses
 * and drive tokens are filled in only on the way out, by sent.
 */
import { found, paged, Refusal } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';
import { tokenOf } from './linked-accounts.ts';

/**
 * Items can carry more fields than these, such as the title from link. They are stored and
 * returned along with the rest.
 */
interface Item {
  path: string;
  video_sub_type?: string | null;
  video_type: string;
}

interface Playlist {
  id: string;
  /** The owner's e-mail address. */
  owner: string;
  name: string;
  video_playlist_items: Item[];
}

declare module '../state.ts' {
  interface Data {
    video_playlists: Playlist[];
  }
}

/** A placeholder for the address of this backend, which is unknown when the playlists are created. */
const HERE = 'backend:/';

const link = (title: string, path: string) => ({
  access_token: null,
  client_id: '1',
  file_hash: null,
  path,
  thumbnail_url: `${HERE}/media/eruption.jpg`,
  title,
  video_sub_type: null,
  video_type: 'url',
});

/** A film on another computer of the playlist's owner. */
const filmElsewhere = {
  client_id: '2',
  file_hash: '9e107d9d372bb6826bd81d3542a419d6',
  path: 'C:\\Users\\amira\\Videos\\Krakatoa 1883.mp4',
  video_type: 'local',
};

/**
 * The seed clones this list, because change writes into the playlist objects. Without the clone,
 * the next seeding would start with earlier edits.
 */
const SEEDS: Playlist[] = [
  {
    id: '1',
    owner: 'amira@harbourview.example',
    name: 'Volcanoes',
    video_playlist_items: [link('How Volcanoes Erupt', `${HERE}/media/eruption.webm`), filmElsewhere],
  },
];

/**
 * Throws for a call without a party too, not just for guests.
 */
function ownerOf({ party }: Call) {
  if (party?.kind !== 'user') throw new Refusal(403, { error: 'Guests have no playlists.' });
  return party.account.user.email;
}

function playlistsOf(call: Call) {
  const owner = ownerOf(call);
  return call.state.data.video_playlists.filter((playlist) => playlist.owner === owner);
}

const playlistOf = (call: Call) => found(playlistsOf(call).find(({ id }) => id === call.params.id));

/** A playlist as clients get it. Films from a drive come with a token that opens them, while the account is linked. */
function sent({ base, party }: Call, { id, name, video_playlist_items }: Playlist) {
  const drive = party?.kind === 'user' ? party.account.links.get('google') : undefined;
  // Undefined without a linked account. It still replaces the access_token that a drive item was
  // stored with, so an old token isn't sent.
  const access_token = drive && tokenOf(drive);
  const items = JSON.parse(JSON.stringify(video_playlist_items).replaceAll(HERE, base)) as Item[];
  return {
    id,
    name,
    video_playlist_items: items.map((item) =>
      item.video_sub_type === 'google_drive' ? { ...item, access_token } : item,
    ),
  };
}

/**
 * Changes the object in place, so the playlist must already be in the state's list.
 */
function change(call: Call, playlist: Playlist) {
  const { name, video_playlist_items } = call.body.video_playlist;
  Object.assign(playlist, { name, video_playlist_items });
  call.push('sync:video-playlists');
  return { video_playlist: sent(call, playlist) };
}

export default {
  seed: () => ({ video_playlists: structuredClone(SEEDS) }),
  routes: {
    'GET video_playlists': (call) => {
      const { items, meta } = paged(playlistsOf(call), call.query);
      return { video_playlists: items.map((playlist) => sent(call, playlist)), meta };
    },
    /** Overwrites a playlist with the same name. */
    'POST video_playlists': (call) => {
      const { state, body } = call;
      // Compares names among the caller's own playlists, so two users can each have one called
      // 'Volcanoes'.
      const old = playlistsOf(call).find(({ name }) => name === body.video_playlist.name);
      if (old) return change(call, old);
      // The empty name and items are fillers until change sets them. The playlist joins the list
      // first, so that it is there when the sync event goes out.
      const playlist = { id: state.nextId(), owner: ownerOf(call), name: '', video_playlist_items: [] };
      state.data.video_playlists.push(playlist);
      return change(call, playlist);
    },
    'PUT video_playlists/:id': (call) => change(call, playlistOf(call)),
    'DELETE video_playlists/:id': (call) => {
      const playlist = playlistOf(call);
      call.state.data.video_playlists = call.state.data.video_playlists.filter((other) => other !== playlist);
      call.push('sync:video-playlists');
    },
  },
} satisfies Subject;

import { found, paged } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

interface Playlist {
  id: string;
  user_id: string;
  name: string;
  video_playlist_items: object[];
}

declare module '../state.ts' {
  interface Data {
    video_playlists: Playlist[];
  }
}

const playlistsOf = ({ party, state }: Call) =>
  state.data.video_playlists.filter(({ user_id }) => user_id === party?.id);

const playlistOf = (call: Call) => found(playlistsOf(call).find(({ id }) => id === call.params.id));

export default {
  seed: () => ({ video_playlists: [] }),
  routes: {
    'GET video_playlists': (call) => {
      const { items, meta } = paged(playlistsOf(call), call.query);
      return { video_playlists: items, meta };
    },
    'POST video_playlists': ({ state, party, body }) => {
      const playlist: Playlist = {
        name: '',
        video_playlist_items: [],
        ...body.video_playlist,
        id: state.nextId(),
        user_id: found(party).id,
      };
      state.data.video_playlists.push(playlist);
      return { video_playlist: playlist };
    },
    'PUT video_playlists/:id': (call) => ({
      video_playlist: Object.assign(playlistOf(call), call.body.video_playlist, { id: call.params.id }),
    }),
    'DELETE video_playlists/:id': (call) => {
      const playlist = playlistOf(call);
      call.state.data.video_playlists = call.state.data.video_playlists.filter((other) => other !== playlist);
    },
  },
} satisfies Subject;

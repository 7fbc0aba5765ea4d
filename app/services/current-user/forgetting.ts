import BoardData from './boards.ts';
import type CurrentUserService from './index.ts';

/** The log names a step that has failed by its key. */
type Steps = Record<string, (user: CurrentUserService, hasSignedOut: boolean) => unknown>;

/**
 * What the client forgets at each end of a session: when the user signs out, when the session expires, and before
 * another user takes over. Values that are stored on the device need no line of their own. Mark them `persons` in
 * `session/data.ts` or `storage/settings.ts`.
 */
const AT_EACH_END: Steps = {
  announcement: ({ announcements }) => announcements.forget(),
  retries: ({ network }) => network.retries.stop(),
  rooms: ({ cache }) => cache.clear(),
  messages: ({ messages }) => messages.forget(),
  textsOfTheRoom: ({ socket }) => socket.forgetRoom(),
  contentToPlay: ({ playContent }) => playContent.forget(),
  // A picture that has failed isn't fetched again. Where Duru is never closed, it would be missing for weeks.
  fetchedPictures: (user) => user.clearObjectUrls(),
  boxSetupProfiles: (user) => user.forgetProfiles(),
  clientId: (user) => user.forgetClientId(),
  analytics: ({ analytics }) => analytics.forgetPerson(),
  unfinishedSignIn: (user) => void (user.idpLoginData = null),
  sessionData: ({ session }) => session.forgetPerson(),
  settings: ({ storage }) => storage.forgetPerson(),
  // The user's language is one of the settings, so this comes after them.
  language: ({ platform, storage }) => storage.restore().then(() => platform.refreshLocale()),
  roomHabit: ({ storage }) => storage.forgetRoomHabit(),
  roomShortcuts: ({ platform }) => platform.setRoomShortcuts([]),
  backgroundImages: ({ platform }) => platform.forgetBackgroundImages(),
  keyPair: ({ crypto }) => crypto.clear(),
  // Not awaited: some browsers never open this database, and the next user would have to wait.
  appletData: ({ platform }, hasSignedOut) => void platform.appletStorage.forgetPerson(hasSignedOut).catch(() => {}),
};

/** What the same user finds again after an expired session. It goes only when they sign out. */
const AT_SIGN_OUT: Steps = {
  drawings: (user) => void (user.boardData = new BoardData()),
  fakeRoomConnection: ({ storage }) => storage.write('fake_room_connection', undefined),
};

/**
 * Deletes the login that the hidden panel has stored of this user: on a shared computer, anybody could store it, and sign
 * in with it later. Call this when the user presses "Log Out", while the client still knows who they are. A change of
 * user by the panel itself keeps all logins.
 */
export async function forgetSavedLogin({ platform, storage, user }: CurrentUserService) {
  const others = storage.savedUsers.filter(
    ({ backend, email }) => backend !== platform.backend || email !== user?.email,
  );
  if (others.length < storage.savedUsers.length) await storage.write('saved_users', others);
}

/**
 * Starts all steps at once, in the order of the lists, so that a step that fails or hangs keeps no other from running.
 * The user's token is already gone. What needs it belongs before `session.invalidate`, like the event in
 * `LogoutButtonWrapper`.
 */
export async function forgetPerson(user: CurrentUserService, hasSignedOut: boolean) {
  const steps = Object.entries({ ...AT_EACH_END, ...(hasSignedOut && AT_SIGN_OUT) });
  const run = async ([what, step]: (typeof steps)[number]) => {
    try {
      await step(user, hasSignedOut);
    } catch (error) {
      user.logger.error('failed to forget something of the last user', { error, what });
    }
  };
  await Promise.all(steps.map(run));
}

import type AppletContainer from '../index.gts';
import type { SomeHandlers } from './handler.ts';

const needs = ['enable_client_storage' as const];

/**
 * Returns the id of the user who owns the data. Without `byUser`, all users of this device share the data, and there is
 * no owner.
 */
function ownerOf({ currentUser, logger }: AppletContainer, byUser?: boolean) {
  if (!byUser) return null;
  if (!currentUser.owner) {
    logger.error('no user id available for user-scoped storage');
    throw new Error('nobody is signed in');
  }
  return currentUser.owner;
}

/** An applet's requests to read and to write what it stores on this device. */
export default {
  'get-client-storage': {
    needs,
    answer: 'get-client-storage-response',
    run: async (container, { byUser, key }) => {
      const { appletId, logger, platform } = container;
      logger.info('getting client storage', { appletId, byUser, key });
      const owner = ownerOf(container, byUser);
      const { appletStorage } = platform;
      const value: unknown = await (owner === null
        ? appletStorage.get(appletId, key)
        : appletStorage.getByUser(owner, appletId, key));
      logger.info('got client storage', { hasValue: value !== undefined, key, valueType: typeof value });
      return { value };
    },
  },
  'set-client-storage': {
    needs,
    run: async (container, { byUser, key, value }) => {
      const { appletId, logger, platform } = container;
      logger.info('setting client storage', { byUser, key, valueType: typeof value });
      const owner = ownerOf(container, byUser);
      const { appletStorage } = platform;
      await (owner === null
        ? appletStorage.set(appletId, key, value)
        : appletStorage.setByUser(owner, appletId, key, value));
    },
  },
} satisfies SomeHandlers;

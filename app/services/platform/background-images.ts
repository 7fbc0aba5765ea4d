import { isUser } from '../current-user/party.ts';
import type { ImageCache, OpaqueFile } from './files.ts';
import type PlatformService from './index.ts';

function cacheOf({ host }: PlatformService) {
  if (!host.files.imageCache) throw new Error('unavailable');
  return host.files.imageCache;
}

/** Lists only the signed-in user's pictures. The device also keeps those of other users. */
export async function listBackgroundImages({ currentUser, host, logger, storage }: PlatformService) {
  try {
    const files = (await host.files.imageCache?.list()) ?? [];
    const names = await Promise.all(files.map((file) => host.files.getFileName(file)));
    const { owner } = currentUser;
    return files.filter((_, index) => owner !== null && storage.backgroundOwners[names[index] ?? ''] === owner);
  } catch (error) {
    logger.warn('error while getting cached background images', { error });
    return [];
  }
}

export async function addBackgroundImage(
  platform: PlatformService,
  copyInto: (cache: ImageCache) => Promise<OpaqueFile>,
) {
  const { currentUser, host, storage } = platform;
  // Note who is signed in before the picture is copied. Another user may sign in during the copying, and must not
  // become the owner.
  const { owner } = currentUser;
  const copy = await copyInto(cacheOf(platform));
  const name = await host.files.getFileName(copy);
  if (owner !== null) {
    void storage.write('background_owners', { ...storage.backgroundOwners, [name]: owner });
  }
  return copy;
}

export async function removeBackgroundImage(platform: PlatformService, file: OpaqueFile) {
  const { host, storage } = platform;
  const name = await host.files.getFileName(file);
  await cacheOf(platform).remove(file);
  const { [name]: _, ...left } = storage.backgroundOwners;
  void storage.write('background_owners', left);
}

/** Deletes pictures without a known owner, and those of guests: all guests with the same code would see them. */
export async function forgetBackgroundImages(platform: PlatformService) {
  const { host, logger, storage } = platform;
  try {
    // Load the list of owners first. Without it, every picture would seem to have no owner, and would be deleted.
    await storage.restore();
    for (const file of (await host.files.imageCache?.list()) ?? []) {
      const owner = storage.backgroundOwners[await host.files.getFileName(file)];
      if (!owner || !isUser(owner)) await removeBackgroundImage(platform, file);
    }
  } catch (error) {
    logger.warn('error while deleting background images', { error });
  }
}

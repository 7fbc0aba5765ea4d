import type { ImageCache, OpaqueFile } from './files.ts';
import type PlatformService from './index.ts';

function cacheOf({ host }: PlatformService) {
  if (!host.files.imageCache) throw new Error('unavailable');
  return host.files.imageCache;
}

/** Only those of this user. The pictures of others stay on the device until their users are back. */
export async function listBackgroundImages({ currentUser, host, logger, storage }: PlatformService) {
  try {
    const files = (await host.files.imageCache?.list()) ?? [];
    const names = await Promise.all(files.map((file) => host.files.getName(file)));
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
  // Asked first: somebody else may have signed in when the copy is there.
  const { owner } = currentUser;
  const copy = await copyInto(cacheOf(platform));
  const name = await host.files.getName(copy);
  if (owner !== null) {
    void storage.write('background_owners', { ...storage.backgroundOwners, [name]: owner });
  }
  return copy;
}

export async function removeBackgroundImage(platform: PlatformService, file: OpaqueFile) {
  const { host, storage } = platform;
  const name = await host.files.getName(file);
  await cacheOf(platform).remove(file);
  const { [name]: _, ...left } = storage.backgroundOwners;
  void storage.write('background_owners', left);
}

/** Deletes what nobody would get to see again: pictures of guests, who share their code, and of nobody knows whom. */
export async function forgetBackgroundImages(platform: PlatformService) {
  const { host, logger, storage } = platform;
  try {
    // Without the owners, every picture would seem to be nobody's.
    await storage.restore();
    for (const file of (await host.files.imageCache?.list()) ?? []) {
      const owner = storage.backgroundOwners[await host.files.getName(file)];
      if (!owner?.includes(' user:')) await removeBackgroundImage(platform, file);
    }
  } catch (error) {
    logger.warn('error while deleting background images', { error });
  }
}

import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import { blobToDataUrl } from '../../../../../lib/util/blobToDataUrl.ts';
import { fetchBlob } from '../../../../../lib/util/fetchBlob.ts';
import type PlatformService from '../../../index.ts';
import type { PictureOperations } from '../../index.ts';

const ALBUM = 'Duru';

export function createPictures(
  { info, photos, sharing }: PhoneApi,
  { logger }: PlatformService,
  browser: PictureOperations,
): PictureOperations {
  const findAlbum = async () => (await photos.albums()).find(({ name }) => name === ALBUM)?.id;

  async function albumOnAndroid() {
    const album = await findAlbum();
    if (album) return album;
    logger.info(`${ALBUM} album not found, creating`);
    await photos.createAlbum(ALBUM);
    const created = await findAlbum();
    if (!created) throw new Error('duru album not found even after creating');
    return created;
  }

  async function save(name: string, picture: string) {
    // On iOS, pictures need no album.
    const album = info.system === 'android' ? await albumOnAndroid() : undefined;
    await photos.save({ album, name, picture });
    return true;
  }

  return {
    ...browser,
    saveScreenshot: async (name, url) => save(name, await blobToDataUrl(await fetchBlob(url))),
    saveImage: save,
    copyImageToClipboard: sharing.copyImage,
  };
}

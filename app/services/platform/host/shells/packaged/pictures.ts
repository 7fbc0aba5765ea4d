import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import { fetchBlob } from '../../../../../lib/util/fetchBlob.ts';
import type { PictureOperations } from '../../index.ts';
import { putFile } from '../../served-files.ts';

export const createPictures = ({ files }: PackagedAppApi, browser: PictureOperations): PictureOperations => ({
  ...browser,
  saveScreenshot: async (name, url) => {
    // Fetch the picture first. If that fails, the user needn't choose a place for it.
    const picture = await fetchBlob(url);
    const address = await files.save(name);
    if (address === null) return false;
    await putFile(address, picture);
    return true;
  },
});

import type { SomeHandlers } from './handler.ts';

/** An applet's requests to save a picture from its page, on this device or in the user's cloud storage. */
export default {
  'download-image': {
    needs: ['enable_downloads_images'],
    run: async ({ logger, platform }, { dataUrl }) => {
      // Accept only `data:` addresses, which contain the picture itself.
      if (!dataUrl.startsWith('data:')) return false;
      logger.info('saving image to disk');
      try {
        return await platform.saveCanvas(dataUrl);
      } catch (error) {
        logger.error('unable to save image to disk', { error });
        return false;
      }
    },
  },
  'export-to-cloud': {
    needs: ['enable_cloud_exports'],
    answer: 'export-to-cloud-response',
    refusal: { failureReason: 'error', message: '', success: false },
    run: (container, { dataUrl, destination }) => {
      if (container.cloudExport) {
        container.logger.warn('already processing a cloud export request');
        return { failureReason: 'in-progress', message: 'Export already in progress.', success: false };
      }
      container.logger.info('Exporting data url to cloud', { destination });
      return container.exportToCloud(dataUrl, destination);
    },
  },
} satisfies SomeHandlers;

import type IntlService from '../../../services/intl/index.ts';

interface Place {
  index: number;
  maxLength: number;
}

/** The texts that a screen reader says while the user moves an item of a queue by keys. */
export const spokenMoves = (t: IntlService['t']) => ({
  ACTIVATE: ({ index, maxLength }: Place) =>
    t('route_direct_video_video_queues.queue_moving_start_icu', { count: maxLength, position: index + 1 }),
  /** When this text is made, `index` is still the place from which the item moves. */
  MOVE: ({ delta, index, maxLength }: Place & { delta: number }) =>
    t('route_direct_video_video_queues.queue_moving_icu', { count: maxLength, position: index + 1 + delta }),
  CONFIRM: () => t('route_direct_video_video_queues.queue_moving_end'),
  CANCEL: () => t('route_direct_video_video_queues.queue_moving_cancelled'),
});

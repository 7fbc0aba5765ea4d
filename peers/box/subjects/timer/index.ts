import { perRoom, type Subject } from '../../subject.ts';
import { Clock } from './clock.ts';

const clockOf = perRoom((room) => new Clock((timer) => room.push({ timer })));

export default {
  computed: (room) => ({ timer: clockOf(room).record }),
  onDisplays: (room) => {
    // When the last display has ended, the timer ends, too.
    if (room.displays.length === 0) clockOf(room).end();
  },
  onEmpty: (room) => clockOf(room).reset(),
  requests: {
    timer_show: { isForPresenters: true, answer: (room) => clockOf(room).set({ visible: true }) },
    timer_hide: { isForPresenters: true, answer: (room) => clockOf(room).set({ visible: false }) },
    timer_start: { isForPresenters: true, answer: (room, { device }) => clockOf(room).start(device.id) },
    timer_pause: { isForPresenters: true, answer: (room) => clockOf(room).pause() },
    timer_reset: {
      must: { duration_ms: 'number', position: 'string' },
      isForPresenters: true,
      answer: (room, { data }) => clockOf(room).reset(Number(data.duration_ms), String(data.position)),
    },
    timer_position: {
      must: { position: 'string' },
      isForPresenters: true,
      answer: (room, { data }) => clockOf(room).set({ position: String(data.position) }),
    },
    timer_adjust: {
      must: { adjust_ms: 'number' },
      isForPresenters: true,
      versions: [1, 1],
      answer: (room, { data }) => clockOf(room).adjust(Number(data.adjust_ms)),
    },
  },
} satisfies Subject;

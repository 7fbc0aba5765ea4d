import { module, test } from 'qunit';
import { availableMethods, defaultMethod, type StreamingSituation } from 'duru/services/platform/streaming';

const COMPUTER: StreamingSituation = {
  platform: 'windows',
  osMajor: 10,
  isChromeOS: false,
  nativeClientDisabled: false,
  containerised: false,
  boxLacksWebRTC: false,
  lacksStreamer: false,
  brimrtc: false,
};
const forced = { windows_native_streaming: { default: 'native', force_default: true } };

module('How a computer shares', function () {
  const cases: [where: string, situation: Partial<StreamingSituation>, offered: string, chosen: string][] = [
    ['with a streamer', {}, 'native webrtc', 'native'],
    ['without one', { lacksStreamer: true }, 'webrtc', 'webrtc'],
    ['without one, where the school forces it', { lacksStreamer: true, videoConfig: forced }, 'webrtc', 'webrtc'],
    ['to a box that takes nothing else', { lacksStreamer: true, boxLacksWebRTC: true }, 'native', 'native'],
  ];
  for (const [where, differences, offered, chosen] of cases) {
    test(where, function (assert) {
      const situation = { ...COMPUTER, ...differences };
      assert.strictEqual(availableMethods(situation).join(' '), offered);
      assert.strictEqual(defaultMethod(situation), chosen);
    });
  }
});

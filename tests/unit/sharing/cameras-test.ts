import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { checkCamera } from 'duru/components/room/room-features/share-camera/check-camera';
import type MediaDevicesService from 'duru/services/media-devices/index';
import type StorageService from 'duru/services/storage/index';

const cameraOf = (deviceId: string, kind = 'videoinput') => ({ deviceId, kind, label: deviceId }) as MediaDeviceInfo;

module('Cameras', function (hooks) {
  setupTest(hooks);

  const { mediaDevices } = navigator;
  let devices: MediaDevicesService;
  let sharing: boolean;
  /** Makes these cameras the only ones of the device. */
  const plugIn = async (...ids: string[]) => {
    mediaDevices.enumerateDevices = () =>
      Promise.resolve([cameraOf('mic', 'audioinput'), ...ids.map((id) => cameraOf(id))]);
    await devices.updateVideoInputDevices();
  };

  hooks.beforeEach(function () {
    devices = this.owner.lookup('service:media-devices') as MediaDevicesService;
    sharing = false;
    Object.defineProperty(devices.socket, 'isSharingCamera', { get: () => sharing });
    devices.cameraAccessGranted = true;
  });
  hooks.afterEach(() => {
    for (const name of ['enumerateDevices', 'getUserMedia']) Reflect.deleteProperty(mediaDevices, name);
  });

  test('the last one is preferred until the user chooses, or until it is pulled out', async function (assert) {
    const storage = this.owner.lookup('service:storage') as StorageService;
    devices.on('activeCameraUpdated', ({ deviceId }) => assert.step(`now ${deviceId}`));
    devices.on('activeCameraDisconnected', () => assert.step('gone'));

    await plugIn('', 'front', 'desk');
    assert.deepEqual([devices.availableCameras.length, devices.preferredCamera?.deviceId], [2, 'desk']);
    await plugIn('front', 'desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'desk');

    sharing = true;
    devices.preferredCameraStream = new MediaStream();
    devices.selectCamera({ deviceId: 'front' });
    await plugIn('desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'ceiling');
    await storage.restore();
    assert.strictEqual(storage.preferredCameraDeviceId, 'ceiling');
    assert.verifySteps(['now front', 'gone']);
  });

  test('one that can’t be opened gives way to the next, as long as there is one', async function (assert) {
    await plugIn('front', 'desk');
    assert.false(devices.markCameraDefunct(cameraOf('front')), 'nobody wanted that one');
    assert.false(devices.markCameraDefunct(cameraOf('desk')), 'none is left');
    await plugIn('front', 'desk', 'ceiling');
    assert.true(devices.markCameraDefunct(cameraOf('desk')));
    assert.strictEqual(devices.preferredCamera?.deviceId, 'ceiling');
  });

  test('on an iPad each share begins with the one on the back', async function (assert) {
    await plugIn('front', 'back', 'wide');
    mediaDevices.getUserMedia = (wanted) => {
      assert.deepEqual(wanted, { video: { facingMode: 'environment' } });
      const tracks = [{ getSettings: () => ({ deviceId: 'back' }), stop: () => assert.step('closed') }];
      return Promise.resolve({ getTracks: () => tracks, getVideoTracks: () => tracks } as never);
    };
    const { logger, storage } = devices;
    const platform = { hasPermissionsToCamera: true, prefersBackCamera: true };
    await checkCamera({ logger, mediaDevices: devices, platform, storage } as never);
    assert.strictEqual(devices.preferredCamera?.deviceId, 'back');
    assert.verifySteps(['closed']);
  });

  test('their names lose only the code at the end', function (assert) {
    const labels = ['Integrated Camera (04f2:b6d9)', 'Camera (front) HD', 'Webcam'];
    assert.deepEqual(labels.map(devices.parseCameraLabel), ['Integrated Camera', 'Camera (front) HD', 'Webcam']);
  });
});

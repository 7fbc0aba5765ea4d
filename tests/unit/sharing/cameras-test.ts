/*
 * Runs the media-devices service against a list of cameras that the tests make up, and checks
 * which camera it prefers as devices come, go, fail or are chosen. The stubs sit on the browser's
 * shared mediaDevices object, so they are taken off again after each test. A test plugs cameras
 * in, changes the state of the service through its own methods, and then reads preferredCamera.
 * The order matters, because each step starts from the preference that the step before has left.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { checkCamera } from 'duru/components/room/room-features/share-camera/check-camera';
import type MediaDevicesService from 'duru/services/media-devices/index';
import type StorageService from 'duru/services/storage/index';

/**
 * The label equals the id, and the kind can be changed to make a device that is no camera.
 */
const cameraOf = (deviceId: string, kind = 'videoinput') => ({ deviceId, kind, label: deviceId }) as MediaDeviceInfo;

module('Cameras', function (hooks) {
  setupTest(hooks);

  const { mediaDevices } = navigator;
  let devices: MediaDevicesService;
  let sharing: boolean;
  /** Makes these cameras the only ones of the device. */
  const plugIn = async (...ids: string[]) => {
    // A microphone leads the list, so the counts below hold only if the service sorts devices by
    // kind.
    mediaDevices.enumerateDevices = () =>
      Promise.resolve([cameraOf('mic', 'audioinput'), ...ids.map((id) => cameraOf(id))]);
    await devices.updateVideoInputDevices();
  };

  hooks.beforeEach(function () {
    devices = this.owner.lookup('service:media-devices') as MediaDevicesService;
    sharing = false;
    // The getter reads the variable anew each time, so a test can start a share by setting sharing
    // to true.
    Object.defineProperty(devices.socket, 'isSharingCamera', { get: () => sharing });
    devices.cameraAccessGranted = true;
  });
  hooks.afterEach(async () => {
    // Deleting the own properties uncovers the browser's methods on the prototype again.
    for (const name of ['enumerateDevices', 'getUserMedia']) Reflect.deleteProperty(mediaDevices, name);
    await devices.storage.clear();
  });

  test('the last one is preferred until the user chooses, and others only stand in for the chosen one', async function (assert) {
    const storage = this.owner.lookup('service:storage') as StorageService;
    devices.on('activeCameraUpdated', ({ deviceId }) => assert.step(`now ${deviceId}`));
    devices.on('activeCameraDisconnected', () => assert.step('gone'));

    // Four devices are listed, but two count: the microphone and the camera with an empty id are
    // left out.
    await plugIn('', 'front', 'desk');
    assert.deepEqual([devices.availableCameras.length, devices.preferredCamera?.deviceId], [2, 'desk']);
    // A camera that arrives later at the end of the list doesn't displace desk, which was
    // preferred before.
    await plugIn('front', 'desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'desk');

    sharing = true;
    devices.preferredCameraStream = new MediaStream();
    devices.selectCamera({ deviceId: 'front' });
    // The chosen front disappears during a share, so ceiling stands in, while the stored choice
    // stays front for its return.
    await plugIn('desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'ceiling');
    await storage.restore();
    assert.strictEqual(storage.preferredCameraDeviceId, 'front');
    await plugIn('front', 'desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'ceiling', 'a share keeps its camera');
    devices.updatePreferredCameraStream(null);
    assert.strictEqual(devices.preferredCamera?.deviceId, 'front');
    devices.markCameraDefunct(cameraOf('front'));
    await plugIn('front', 'desk', 'ceiling');
    assert.strictEqual(devices.preferredCamera?.deviceId, 'desk', 'the chosen one is busy');
    assert.strictEqual(storage.preferredCameraDeviceId, 'front');
    assert.verifySteps(['now front', 'gone']);
  });

  test('one that can’t be opened gives way to the next, as long as there is one', async function (assert) {
    await plugIn('front', 'desk');
    // The result tells whether another camera took over. Front wasn't preferred, so nothing
    // changes; then desk fails too, and both cameras are used up.
    assert.false(devices.markCameraDefunct(cameraOf('front')), 'nobody wanted that one');
    assert.false(devices.markCameraDefunct(cameraOf('desk')), 'none is left');
    await plugIn('front', 'desk', 'ceiling');
    assert.true(devices.markCameraDefunct(cameraOf('desk')));
    assert.strictEqual(devices.preferredCamera?.deviceId, 'ceiling');
  });

  test('on an iPad the one on the back is shared until the user chooses', async function (assert) {
    Object.defineProperty(devices.platform, 'prefersBackCamera', { value: true });
    await plugIn('front', 'back', 'wide');
    // The id comes from the settings of the opened track. The stream serves just to find that out,
    // so each of the two checks has to close it.
    mediaDevices.getUserMedia = (wanted) => {
      assert.deepEqual(wanted, { video: { facingMode: 'environment' } });
      const tracks = [{ getSettings: () => ({ deviceId: 'back' }), stop: () => assert.step('closed') }];
      return Promise.resolve({ getTracks: () => tracks, getVideoTracks: () => tracks } as never);
    };
    const { logger, storage } = devices;
    const platform = { hasPermissionsToCamera: true, prefersBackCamera: true };
    const check = () => checkCamera({ logger, mediaDevices: devices, platform, storage } as never);
    await check();
    assert.strictEqual(devices.preferredCamera?.deviceId, 'back');
    devices.selectCamera({ deviceId: 'front' });
    await check();
    assert.strictEqual(devices.preferredCamera?.deviceId, 'front');
    assert.verifySteps(['closed', 'closed']);
  });

  test('their names lose only the code at the end', function (assert) {
    const labels = ['Integrated Camera (04f2:b6d9)', 'Camera (front) HD', 'Webcam'];
    // The method is passed without its service, so it can't rely on this unless it is bound.
    // Brackets in the middle of a name stay.
    assert.deepEqual(labels.map(devices.parseCameraLabel), ['Integrated Camera', 'Camera (front) HD', 'Webcam']);
  });
});

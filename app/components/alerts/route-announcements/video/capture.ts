/** Finds and opens the cameras, the microphones and the screen of this computer for an announcement. */

/** The picture of an announcement has at most 720 lines. */
const HEIGHT = { ideal: 720, max: 720 };

export interface DeviceOption {
  text: string;
  /** The id of the camera or of the microphone. */
  value: string;
}

/** Windows lists its preferred devices a second time, under names that begin like this. */
const SECOND_NAME = /^(Default|Communications) - /;
/** Some systems add the device's code: "Integrated Camera (04f2:b6d9)". */
const CODE = / \([^)]*\)$/;

export const optionsOf = (devices: MediaDeviceInfo[], wanted: MediaDeviceKind): DeviceOption[] =>
  devices
    .filter(({ kind, label }) => kind === wanted && label !== '' && !SECOND_NAME.test(label))
    .map(({ deviceId, label }) => ({ text: label.replace(CODE, ''), value: deviceId }));

export const openMicrophone = (id?: string) =>
  navigator.mediaDevices.getUserMedia({ audio: id === undefined ? true : { deviceId: { exact: id } } });

export const openCamera = (id: string) =>
  navigator.mediaDevices.getUserMedia({
    video: { deviceId: { exact: id }, frameRate: { min: 15, max: 30 }, height: HEIGHT },
  });

/** Captures a screen. The desktop application's browser chooses the screen without asking the user. */
export const openScreen = () =>
  navigator.mediaDevices.getDisplayMedia({ audio: false, video: { displaySurface: 'monitor', height: HEIGHT } });

export function stopStream(stream?: MediaStream | null) {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

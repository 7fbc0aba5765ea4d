enum UsbDeviceState {
  DETACHED = '1',
  ATTACHED = '3',
}

export interface UsbDevice {
  address: string;
  /** The id of the connection over which a computer uses the device now. */
  boundConnectionUUID: string;
  /**
   * The id of this computer's own connection. If an attached device has the same `boundConnectionUUID`, this computer
   * uses it.
   */
  connectionUUID: string;
  product: string;
  vendor: string;
  state: UsbDeviceState;
}

export const isAttached = ({ state }: UsbDevice) => state === UsbDeviceState.ATTACHED;

export const isAttachedToMe = (device: UsbDevice) =>
  isAttached(device) && device.connectionUUID === device.boundConnectionUUID;

export const isAttachedElsewhere = (device: UsbDevice) => isAttached(device) && !isAttachedToMe(device);

/** Reads the list of USB devices, which the program beside the client sends as XML. */
export function readDevices(text: string): UsbDevice[] {
  const page = new DOMParser().parseFromString(text, 'text/xml');
  const hostname = page.querySelector('connection')?.getAttribute('hostname');
  if (!hostname) return [];
  return [...page.querySelectorAll('device')].map((device) => {
    const read = (name: string) => device.getAttribute(name) ?? '';
    return {
      address: `${hostname}.${read('address')}`,
      boundConnectionUUID: read('boundConnectionUUID'),
      connectionUUID: read('connectionUUID'),
      product: read('product') || 'Unknown',
      vendor: read('vendor') || 'Unknown',
      state: read('state') === '3' ? UsbDeviceState.ATTACHED : UsbDeviceState.DETACHED,
    };
  });
}

import type { BoxSetupAudit, BoxSetupProfile } from '../cloud/operations/box-setup.ts';

/** What the backend wants to know of a configured box. */
export interface ConfiguredBox {
  mac: string;
  wifiMac?: string;
  notes: string;
}

/** The boxes of one room, on their way to the backend. It stays one request: the backend may make a room of each. */
export interface BoxReport {
  id: string;
  /** Where it belongs. Absent in one that an earlier version has left. */
  backend?: string;
  organisationId?: string;
  audit: BoxSetupAudit;
  /** The boxes were given this one's settings, and its passwords. */
  profile: BoxSetupProfile;
  /** For people. */
  room?: string;
  /** The network that the device was in before. */
  ssid: string | null;
}

import type { BoxSetupAudit, BoxSetupProfile } from '../cloud/operations/box-setup.ts';

/** The facts that the backend wants to know about a new box. */
export interface ConfiguredBox {
  mac: string;
  wifiMac?: string;
  notes: string;
}

/** A report to the backend about one or more new boxes. */
export interface BoxReport {
  id: string;
  /** The backend and the organisation of the boxes. Both are missing in the report of an earlier version. */
  backend?: string;
  organisationId?: string;
  audit: BoxSetupAudit;
  /** The profile whose settings and passwords the boxes were given. */
  profile: BoxSetupProfile;
  /** The room's name, as users see it. */
  room?: string;
  /**
   * The name of the Wi-Fi network that this device was in before the set-up of the boxes. The client may ask the user
   * to return to it, so that the report can be sent.
   */
  ssid: string | null;
}

import { labelP, objectP, orP, stringP, strLiteralP, unknownP, type Validated } from '../../lib/validation/index.ts';

export const sourceP = labelP(
  'sourceP',
  orP(strLiteralP('duru-applet-sdk'), strLiteralP('duru-box'), strLiteralP('duru-client')),
);

/** The envelope of the messages to and from an applet's page. Other fields are dropped. */
export const baseAppletMessageP = labelP(
  'baseAppletMessageP',
  objectP({ message_id: stringP, payload: unknownP, source: sourceP, type: stringP }),
);

export type AppletMessage = Validated<typeof baseAppletMessageP>;

import { arrayP, objectP, stringP, type Validated, type Validator } from '../../lib/validation/index.ts';
import type RoomLinks from '../platform/links/rooms.ts';
import type ExtensionService from './index.ts';

interface Command {
  /**
   * Checks the fields that the extension must send with the command. The client also sends these fields to the backend,
   * which records how people use the client.
   */
  fieldsP: Validator<object>;
  run: (rooms: RoomLinks, fields: never) => Promise<unknown>;
}

const command = <FieldsP extends Validator<object>>(
  fieldsP: FieldsP,
  run: (rooms: RoomLinks, fields: Validated<FieldsP>) => Promise<unknown>,
): Command => ({ fieldsP, run });

const urlsP = arrayP(stringP);

/** The commands of the browser extension. All but `message` run the same tasks as the links that open the client. */
const COMMANDS = new Map([
  ['link', command(objectP({ url: stringP }), ({ shareLink }, { url }) => shareLink.perform(url))],
  ['message', command(objectP({ message: stringP }), ({ shareMessage }, { message }) => shareMessage.perform(message))],
  ['play', command(objectP({ urls: urlsP }), ({ playVideo }, { urls }) => playVideo.perform(urls))],
  [
    'playlist',
    command(objectP({ name: stringP, urls: urlsP }), ({ savePlaylist }, { name, urls }) =>
      savePlaylist.perform(name, urls),
    ),
  ],
  ['share', command(objectP({}), ({ shareScreen }) => shareScreen.perform())],
  ['stop', command(objectP({}), ({ stop }) => stop.perform())],
]);

/** Runs a command of the browser extension. Rejects when the command is unknown or incomplete, or when it fails. */
export async function runCommand({ platform }: ExtensionService, name: string, message: unknown) {
  const known = COMMANDS.get(name);
  if (!known) throw new Error('unknown command');
  const fields = known.fieldsP(message);
  if (!fields.success) throw new Error(fields.error.display());
  void platform.cloud.sendEvent('action', { command: name, source: 'extension', ...fields.value });
  const { rooms } = await platform.links;
  await known.run(rooms, fields.value as never);
}

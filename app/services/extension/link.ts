import { associateDestroyableChild, registerDestructor } from '@ember/destroyable';
import debug from 'debug';
import { task, timeout } from 'ember-concurrency';
import type { ExtensionEvent } from '../../../shells/desktop/api.ts';
import config from '../../config/index.ts';
import { and2P, jsonP, numLiteralP, objectP, stringP, unknownP } from '../../lib/validation/index.ts';
import type { ExtensionServer } from '../platform/host/index.ts';
import { runCommand } from './commands.ts';
import type ExtensionService from './index.ts';

const VERSION = 1;
const RETRY_AFTER_MS = 30_000;
/** The client tells the browser extension of changes only when nothing has changed for this long. */
const CALM_MS = 200;

/** Writes the extension's messages to the browser's console, if "Debug Logging" is on in the hidden panel. */
const output = debug('duru-client:extension');

const messageP = and2P(objectP({ version: numLiteralP(VERSION), command: stringP }), unknownP);

/**
 * Holds the connections of browser extensions on this computer. It tells them what is possible, and runs their
 * commands.
 */
export default class ExtensionLink {
  /** The last state that was sent to each connection. */
  private told = new Map<string, string>();

  constructor(
    private readonly extension: ExtensionService,
    private readonly server: ExtensionServer,
  ) {
    associateDestroyableChild(extension, this);
    registerDestructor(this, server.listen(this.handle));
    const { storage } = extension;
    storage.listen(this, { ignore_extension_origin: this.allowOrigins });
  }

  private get logger() {
    return this.extension.logger;
  }

  private get origins() {
    return { allowed: config.extensionOrigins, anyExtension: this.extension.storage.ignoreExtensionOrigin };
  }

  private allowOrigins = () => void this.server.allow(this.origins);

  /**
   * Opens the port for extensions. Another program may use the port, even another user's client, so this tries until it
   * is free.
   */
  open = task({ restartable: true }, async () => {
    this.logger.info('opening');
    for (let isFirst = true; !(await this.server.open(this.origins)); isFirst = false) {
      if (isFirst) this.logger.warn('address already in use, quietly retrying until available');
      await timeout(RETRY_AFTER_MS);
    }
    this.logger.info('server listening');
  });

  /** Tells the connected browser extensions what they can ask the client for at the moment, if that has changed. */
  stateDidChange = task({ restartable: true }, async () => {
    await timeout(CALM_MS);
    await Promise.all([...this.told.keys()].map(this.tellState));
  });

  /** Tells a connected browser extension the client's state, unless it already knows this state. */
  private tellState = async (socket: string) => {
    const { stateText } = this;
    if (this.told.get(socket) === stateText) return;
    this.told.set(socket, stateText);
    await this.server.send(stateText, socket);
  };

  private get stateText() {
    return JSON.stringify({ command: 'state', state: this.extension.state, version: VERSION });
  }

  private handle = (event: ExtensionEvent) => {
    if ('refused' in event) {
      this.logger.warn('origin not allowed', { allowed: this.origins, origin: event.refused });
    } else if ('failed' in event) {
      this.logger.warn('server error', { error: event.failed });
    } else if ('connected' in event) {
      this.logger.info('server connection', event);
      this.told.set(event.id, '');
      void this.tellState(event.id);
      void this.extension.dismissPermanently();
    } else if ('text' in event) {
      void this.answer(event.id, event.text);
    } else if ('error' in event) {
      this.logger.warn('socket error', event);
    } else {
      this.told.delete(event.id);
      this.logger.info('socket close', event);
    }
  };

  private async answer(socket: string, text: string) {
    output('socket message', socket, text);
    const json = jsonP(text);
    if (!json.success) return this.logger.warn('failed to parse message as JSON', { error: json.error, socket, text });
    const message = messageP(json.value);
    if (!message.success || !message.value.command) return;
    const { command } = message.value;
    this.logger.info(command, { socket, message: json.value });
    let success = true;
    try {
      await runCommand(this.extension, command, json.value);
      this.logger.info(`${command} succeeded`);
    } catch (error) {
      success = false;
      this.logger.warn(`${command} failed`, { error });
    }
    await this.server.send(JSON.stringify({ command, success, version: VERSION }), socket);
  }
}

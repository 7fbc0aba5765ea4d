/**
 * Keeps secrets in the password store of Linux or macOS, through a command. The command reads each new secret from its
 * input, because other programs could read its arguments.
 */
import { spawn } from 'node:child_process';
import type { HostApi } from './api.ts';

/**
 * How long the password store may take to answer. This is short, because the client waits for its secrets when it
 * starts.
 */
const TIMEOUT_MS = 5000;

interface Tool {
  program: string;
  read: (name: string) => string[];
  write: (name: string, text: string) => { args: string[]; input: string };
}

const TOOLS: Partial<Record<NodeJS.Platform, Tool>> = {
  linux: {
    program: 'secret-tool',
    read: (name) => ['lookup', 'application', 'duru', 'name', name],
    write: (name, input) => ({
      args: ['store', '--label', `Duru: ${name}`, 'application', 'duru', 'name', name],
      input,
    }),
  },
  darwin: {
    program: 'security',
    read: (name) => ['find-generic-password', '-s', 'Duru', '-a', name, '-w'],
    write: (name, text) => ({ args: ['-i'], input: `add-generic-password -U -s Duru -a ${name} -w ${text}\n` }),
  },
};

/** Is true once the password store has failed to answer in time. From then on, the host doesn't ask it any more. */
let isSilent = false;

/**
 * Runs the command of the password store. Resolves with its output, or with null when the command is missing, fails or
 * doesn't end in time.
 */
function run(program: string, args: string[], input = ''): Promise<string | null> {
  return new Promise((resolve) => {
    const tool = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], timeout: TIMEOUT_MS });
    let output = '';
    tool.stdout.on('data', (data: Buffer) => (output += data.toString()));
    tool.stdin.on('error', () => {}); // the command has ended without reading its input, which `close` handles
    tool.on('error', () => resolve(null));
    tool.on('close', (code, signal) => {
      isSilent ||= signal !== null;
      resolve(code === 0 ? output.trim() : null);
    });
    tool.stdin.end(input);
  });
}

const answering = () => (isSilent ? undefined : TOOLS[process.platform]);

/** Encodes a text, so that the command of the password store can't take a part of it for an instruction. */
const plain = (text: string) => Buffer.from(text).toString('base64url');

export const secrets: HostApi['secrets'] = {
  async get(name) {
    const system = answering();
    const found = system && (await run(system.program, system.read(plain(name))));
    return found ? Buffer.from(found, 'base64url').toString() : null;
  },
  async set(name, text) {
    const system = answering();
    if (!system) return false;
    const { args, input } = system.write(plain(name), plain(text));
    return (await run(system.program, args, input)) !== null;
  },
};

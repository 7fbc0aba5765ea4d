/** Keeps secrets where the system keeps the passwords of its user. They reach its tools as input, which nobody can list. */
import { spawn } from 'node:child_process';
import type { HostApi } from './api.ts';

/** In ms. The client waits for its secrets when it starts. */
const TIMEOUT = 5000;

interface Tool {
  program: string;
  read: (name: string) => string[];
  write: (name: string, text: string) => { args: string[]; input: string };
  remove: (name: string) => string[];
}

const TOOLS: Partial<Record<NodeJS.Platform, Tool>> = {
  linux: {
    program: 'secret-tool',
    read: (name) => ['lookup', 'application', 'duru', 'name', name],
    write: (name, input) => ({
      args: ['store', '--label', `Duru: ${name}`, 'application', 'duru', 'name', name],
      input,
    }),
    remove: (name) => ['clear', 'application', 'duru', 'name', name],
  },
  darwin: {
    program: 'security',
    read: (name) => ['find-generic-password', '-s', 'Duru', '-a', name, '-w'],
    write: (name, text) => ({ args: ['-i'], input: `add-generic-password -U -s Duru -a ${name} -w ${text}\n` }),
    remove: (name) => ['delete-generic-password', '-s', 'Duru', '-a', name],
  },
};

/** A tool that has once said nothing in time. Until the next start, nobody waits for it again. */
let isSilent = false;

/** Resolves with the output, or with null when the tool is missing, fails or says nothing in time. */
function run(program: string, args: string[], input = ''): Promise<string | null> {
  return new Promise((resolve) => {
    const tool = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], timeout: TIMEOUT });
    let output = '';
    tool.stdout.on('data', (data: Buffer) => (output += data.toString()));
    tool.stdin.on('error', () => {}); // it ended without reading, and `close` tells how
    tool.on('error', () => resolve(null));
    tool.on('close', (code, signal) => {
      isSilent ||= signal !== null;
      resolve(code === 0 ? output.trim() : null);
    });
    tool.stdin.end(input);
  });
}

const tool = TOOLS[process.platform];
const answering = () => (isSilent ? undefined : tool);

/** No letter that a tool could take for an order. */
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
  async remove(name) {
    if (!tool) return;
    const removed = run(tool.program, tool.remove(plain(name)));
    if (!isSilent) await removed;
  },
};

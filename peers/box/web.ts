import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { router } from '../routes.ts';
import { merge } from '../subjects.ts';
import { isNear } from '../visitors.ts';
import type { Box } from './index.ts';
import type { Subject } from './subject.ts';
import { Refusal } from './types.ts';

async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  const text = Buffer.concat(chunks).toString();
  return text ? JSON.parse(text) : {};
}

/** Answers the requests to the box's web server: to the subjects' addresses, and for the display page. */
export function answerWeb(box: Box, subjects: Subject[]) {
  const web = router(merge(subjects.map((subject) => subject.web)));

  const reply = async (request: IncomingMessage, response: ServerResponse, path: string) => {
    const { method = 'GET' } = request;
    const match = web(`${method} ${path}`);
    if (!match) return undefined;
    const { delay, refuse, silent } = box.faults[`${method} ${path}`] ?? {};
    if (delay) await wait(delay);
    if (silent) await new Promise(() => {});
    if (refuse) throw new Refusal(refuse);
    const body = await match.handler(box, { body: await readJson(request), params: match.params, request, response });
    return { status: 200, body };
  };

  return async (request: IncomingMessage, response: ServerResponse) => {
    const { headers, method, url = '/' } = request;
    if (!isNear(headers)) return void response.writeHead(403).end();
    response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
    response.setHeader('Access-Control-Allow-Headers', 'Content-Type');
    if (method === 'OPTIONS') return void response.writeHead(204).end();

    const [path = '/'] = url.split('?');
    const answer = await reply(request, response, path.slice(1)).catch((error: Error) => ({
      status: error instanceof Refusal ? 409 : 400,
      body: { reason: error.message },
    }));
    if (response.headersSent) return;
    if (!answer) return box.page.answer(path, response);
    response.writeHead(answer.status, { 'Content-Type': 'application/json' });
    response.end(JSON.stringify(('body' in answer && answer.body) || {}));
  };
}

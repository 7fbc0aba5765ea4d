import { Refusal } from '../reply.ts';

/** What lies beside the API: proxies for services that don't answer browsers. None of them asks who is there. */
export function rootAnswer(method: string, path: string, body: Record<string, any>): { status: number; body: unknown } {
  if (path === 'proxy/mixpanel/client_token') return { status: 200, body: { client_token: 'development' } };
  if (path.startsWith('proxy/mixpanel/')) return { status: 200, body: 1 };
  if (method === 'POST' && path === 'services/s3-upload-proxy') {
    return { status: Number(body.success_action_status) || 201, body: {} };
  }
  if (method === 'POST' && path === 'ytdl/process') {
    return { status: 200, body: { title: new URL(body.url).pathname.slice(1), thumbnail: null, duration: 90 } };
  }
  throw new Refusal(404, { error: `No such endpoint: ${path}` });
}

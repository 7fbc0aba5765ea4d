/** What the client reads of a user agent; the package brings no types of its own. */
declare module 'ua-parser-js' {
  export interface UserAgent {
    browser: { name?: string; major?: string };
    device: { type?: string };
    os: { name?: string };
  }

  export default function parse(userAgent: string): UserAgent;
}

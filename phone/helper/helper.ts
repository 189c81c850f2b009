import type { IncomingMessage, ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { type OutsideRequest, requestOutside } from './requestOutside';

/** Does for the page with the phone what a browser does not let a page do, and for nobody else: the browser says who asks. */
export const helperFor =
  (server: string) =>
  async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const isOwnPage = request.method === 'POST' && request.headers['sec-fetch-site'] === 'same-origin';
    if (!isOwnPage) return void response.writeHead(403).end();
    try {
      const { body, ...answer } = await requestOutside((await json(request)) as OutsideRequest, server);
      response.writeHead(200, { 'Content-Type': 'application/json' });
      response.end(JSON.stringify({ ...answer, body: body.toString('base64') }));
    } catch (error) {
      response.writeHead(502, { 'Content-Type': 'text/plain' }).end((error as Error).message);
    }
  };

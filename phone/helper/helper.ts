import { once } from 'node:events';
import { get, type IncomingMessage, type ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { NO_ANSWER } from '../run/viaHelper';
import { type OutsideRequest, requestOutside } from './requestOutside';

const isOwnPage = ({ method, headers }: IncomingMessage): boolean =>
  method === 'POST' && headers['sec-fetch-site'] === 'same-origin';

/** Passes on what another phone in the network answers. It asks nobody but the address that is named. */
export async function helpNearby(request: IncomingMessage, response: ServerResponse): Promise<void> {
  if (!isOwnPage(request)) return void response.writeHead(403).end();
  try {
    const { url, headers } = (await json(request)) as OutsideRequest;
    if (!/^https?:$/.test(new URL(url).protocol)) throw new Error('Not an address on the web');
    const asked = get(url, { headers });
    response.on('close', () => asked.destroy());
    const [answer] = (await once(asked, 'response')) as [IncomingMessage];
    const { 'content-type': type = 'application/octet-stream', 'x-nuvra-enc': sealed } = answer.headers;
    response.writeHead(answer.statusCode ?? 502, {
      'Content-Type': type,
      ...(sealed && { 'X-Nuvra-Enc': String(sealed) }),
    });
    await pipeline(answer, response);
  } catch (error) {
    if (response.headersSent) return void response.destroy();
    response.writeHead(502, { [NO_ANSWER]: '1', 'Content-Type': 'text/plain' }).end((error as Error).message);
  }
}

/** Does for the page with the phone what a browser does not let a page do, and for nobody else: the browser says who asks. */
export const helperFor =
  (server: string) =>
  async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    if (!isOwnPage(request)) return void response.writeHead(403).end();
    try {
      const { body, ...answer } = await requestOutside((await json(request)) as OutsideRequest, server);
      response.writeHead(200, { 'Content-Type': 'application/json' });
      response.end(JSON.stringify({ ...answer, body: body.toString('base64') }));
    } catch (error) {
      response.writeHead(502, { 'Content-Type': 'text/plain' }).end((error as Error).message);
    }
  };

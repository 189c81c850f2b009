import { type Endpoint, HttpError, json, readText } from '../http/visit';
import { controlNames, type ServerControls } from './ServerControls';

const MAX_BYTES = 16 * 1024 * 1024;

/** The controls for other processes on this machine: POST "/controls/NAME" with the arguments as a JSON list. */
export const controlling =
  (controls: ServerControls): Endpoint =>
  async ({ request, segments }) => {
    const name = controlNames.find((one) => one === segments[0]);
    // Browsers send an origin along: no web page shall steer the server, not even one on this machine.
    if (!isThisMachine(request.socket.remoteAddress) || request.headers.origin !== undefined) {
      throw new HttpError(403, 'Only for programs on this machine');
    }
    if (!name || request.method !== 'POST') throw new HttpError(404, 'No such control');
    const call = controls[name] as (...values: unknown[]) => Promise<unknown>;
    const values = JSON.parse(await readText(request, MAX_BYTES)) as unknown[];
    return json((await call(...values)) ?? null);
  };

const isThisMachine = (address = ''): boolean => /^(::ffff:)?127\.|^::1$/.test(address);

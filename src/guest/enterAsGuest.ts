import type { Belongings } from '../foundation/belongings';
import { createConnection } from '../nuvrartc';
import type { Account, AnyCall, Connection } from '../nuvrartc/types';
import { phone } from '../platform/phone';

const ENTERS_WITHIN_MS = 15_000;
/** So long, the server keeps the place of somebody who has lost the line. */
const PLACE_KEPT_MS = 60_000;
const SILENT = 'The server does not answer. Please try again later.';
const LOST = 'The connection was lost.';

interface Visit {
  /** Once, however often the line is lost and found again. */
  entered(account: Account): void;
  /** Not let in, or away for too long. */
  failed(why: string): void;
}

/** The server lets somebody in for one call, or one room. */
export async function enterAsGuest(target: string, name: string, owned: Belongings, visit: Visit): Promise<void> {
  const { configurationServer, gateway } = phone.deployment;
  const body = JSON.stringify({ target, name });
  const answer = await phone.http.request(`${configurationServer}/guest`, { method: 'POST', body }).catch(() => null);
  if (!owned.lasts) return;
  if (!answer) return visit.failed(SILENT);
  if (answer.status !== 200) return visit.failed('404');
  const login = answer.json() as { account: string; password: string };
  const connection = createConnection({ server: `${gateway}/ws` });
  const deviceId = phone.crypto.uuid();
  const options = { ...login, displayName: name, deviceId, deviceName: 'Web browser', incomingHeaderPrefixes: ['X-'] };
  connection.addAccount(options, (error, account) => {
    if (account) return stayRegistered(connection, account, owned, visit);
    connection.close();
    visit.failed(error!.message);
  });
}

/** An app registers by itself whenever the line is back; here this does. */
function stayRegistered(connection: Connection, account: Account, owned: Belongings, { entered, failed }: Visit): void {
  let isInside = false;
  let stopWaiting = owned.after(ENTERS_WITHIN_MS, () => failed(SILENT));
  const close = (): void => connection.close();
  owned.add(() => {
    if (!isInside) return close();
    // On a line that is lost, noticed or not, the end is said once it is back, or the others would talk to nobody.
    phone.timers.after(PLACE_KEPT_MS, close);
    connection.ping(PLACE_KEPT_MS).then(close, () => undefined);
  });
  account.on('registrationStateChanged', (_before, state, { reason = '' }) => {
    // No answer is no refusal: the next line may bring one.
    if (state === 'failed' && !reason.startsWith('408')) failed(isInside ? LOST : reason);
    if (state !== 'registered') return;
    stopWaiting();
    if (!owned.lasts)
      phone.timers.after(0, close); // after what the account has to say
    else if (!isInside) entered(account);
    isInside = true;
  });
  connection.on('stateChanged', (_before, state) => {
    if (state === 'ready') account.register();
    // Lines that break again before the server has let the guest back in give no new time.
    if (state === 'disconnected' && account.registrationState === 'registered')
      stopWaiting = owned.after(PLACE_KEPT_MS, () => failed(LOST));
  });
}

/** After a change of network, nobody finds sound and pictures a new way. */
export function watchMedia({ _pc: media }: AnyCall, failed: (why: string) => void): void {
  media?.addEventListener('connectionstatechange', () => {
    if (media.connectionState === 'failed') failed(LOST);
  });
}

/** A headset was pulled out: the guest goes on with the next microphone, or learns that nobody hears them. */
export function watchMicrophone(
  call: AnyCall,
  own: MediaStream,
  owned: Belongings,
  failed: (error: Error) => void,
): void {
  const [microphone] = own.getAudioTracks();
  const openNext = async (): Promise<void> => {
    const next = (await phone.webrtc!.getUserMedia({ audio: true })).getAudioTracks()[0]!;
    if (!owned.lasts) return next.stop();
    own.removeTrack(microphone!);
    own.addTrack(next);
    const sender = call.getSenders().find(({ track }) => track === microphone);
    if (sender) await call.gate.exchange(sender, next);
    watchMicrophone(call, own, owned, failed);
  };
  microphone?.addEventListener('ended', () => void openNext().catch(failed));
}

import { isNoSpace } from '../foundation/noSpace';
import { isFinal } from '../nuvrartc';
import { phone } from '../platform/phone';

export interface FetchError extends Error {
  /** The server's status; 0 when there was no answer. */
  errorCode: number;
}

interface Watch {
  over: AbortSignal;
  /** It ends there, whatever its server still sends. */
  mostBytes: number;
  progress(share: number): void;
  /** Resolves once the phone can reach the server again, and when it is over. */
  online(): Promise<unknown>;
  /** Another object each time that the phone has found its server again. */
  account(): unknown;
}

const MOST_TRIES = 3;

/** A network or a server that goes away is no failure: the file comes once it is back, however often that happens. */
export async function fetchWhenOnline(id: string, url: string, destination: string, watch: Watch): Promise<void> {
  for (let failures = 0; ; ) {
    const account = watch.account();
    try {
      return await fetchFile(id, url, destination, watch);
    } catch (error) {
      if (watch.over.aborted || !isPassing(error as Partial<FetchError>)) throw error;
      await watch.online();
      if (watch.account() === account) failures += 1;
      if (failures === MOST_TRIES) throw error;
    }
  }
}

/** Without a code it was broken off here. */
const isPassing = (error: Partial<FetchError>): boolean =>
  error.errorCode !== undefined && !isFinal(error.errorCode) && !isNoSpace(error);

const TOO_LARGE = new Error('File is larger than its sender said');

/** Joins a download that is on its way already. Aborted, it ends, and leaves nothing behind. */
function fetchFile(id: string, url: string, destination: string, watch: Watch): Promise<void> {
  const { mostBytes, over, progress } = watch;
  const task = phone.transfers.download(id, url, destination);
  return new Promise((done, failed) => {
    const listening = task.listen({
      progress: ({ bytesDownloaded, bytesTotal }) => {
        if (bytesDownloaded > mostBytes) stop(TOO_LARGE);
        else progress(bytesTotal > 0 ? bytesDownloaded / bytesTotal : 0);
      },
      done: () => end(done),
      error: ({ error, errorCode }) => end(() => failed(Object.assign(new Error(error), { errorCode }))),
    });
    const stop = (why: unknown): void => {
      task.stop();
      end(() => failed(why));
    };
    const giveUp = (): void => stop(over.reason);
    const end = (answer: () => void): void => {
      over.removeEventListener('abort', giveUp);
      listening.remove();
      answer();
    };
    over.addEventListener('abort', giveUp);
    if (over.aborted) giveUp();
  });
}

export const isGone = ({ errorCode, message }: FetchError): boolean => errorCode === 404 || /not found/i.test(message);

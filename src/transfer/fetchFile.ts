import { Belongings } from '../foundation/belongings';
import { phone } from '../platform/phone';

export interface FetchError extends Error {
  /** The server's status; 0 when there was no answer. */
  errorCode: number;
}

interface Watch {
  over: AbortSignal;
  progress(share: number): void;
}

/** A network that goes away is no failure: the file comes once it is back. */
export async function fetchWhenOnline(id: string, url: string, destination: string, watch: Watch): Promise<void> {
  try {
    await fetchFile(id, url, destination, watch);
  } catch (error) {
    if (watch.over.aborted || (error as FetchError).errorCode !== 0) throw error;
    await untilOnline(watch.over);
    await fetchFile(id, url, destination, watch);
  }
}

function untilOnline(over: AbortSignal): Promise<void> {
  return new Promise((online) => {
    const watch = new Belongings();
    const go = (): void => {
      watch.release();
      online();
    };
    watch.add(phone.network.onState(({ connected }) => connected && go()));
    over.addEventListener('abort', go, { once: true });
  });
}

/** Joins a download that is on its way already. Aborted, it ends, and leaves nothing behind. */
function fetchFile(id: string, url: string, destination: string, { over, progress }: Watch): Promise<void> {
  const task = phone.transfers.download(id, url, destination);
  return new Promise((done, failed) => {
    const listening = task.listen({
      progress: ({ bytesDownloaded, bytesTotal }) => progress(bytesTotal > 0 ? bytesDownloaded / bytesTotal : 0),
      done: () => end(done),
      error: ({ error, errorCode }) => end(() => failed(Object.assign(new Error(error), { errorCode }))),
    });
    const stop = (): void => {
      task.stop();
      end(() => failed(over.reason));
    };
    const end = (answer: () => void): void => {
      over.removeEventListener('abort', stop);
      listening.remove();
      answer();
    };
    over.addEventListener('abort', stop);
    if (over.aborted) stop();
  });
}

export const isGone = ({ errorCode, message }: FetchError): boolean => errorCode === 404 || /not found/i.test(message);

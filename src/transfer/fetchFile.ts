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
  /** Resolves once the phone can reach the server, and when it is over. True when it had lost it since the last time. */
  online(): Promise<boolean>;
}

const MOST_TRIES = 3;
/** A server that starts anew, or what stands in front of it. */
const passing = new Set([0, 502, 503, 504]);

/** A network or a server that goes away is no failure: the file comes once it is back. */
export async function fetchWhenOnline(id: string, url: string, destination: string, watch: Watch): Promise<void> {
  for (let tries = 0; ; ) {
    try {
      return await fetchFile(id, url, destination, watch);
    } catch (error) {
      if (watch.over.aborted || !passing.has((error as FetchError).errorCode)) throw error;
      const wasLost = await watch.online();
      if (!wasLost && ++tries === MOST_TRIES) throw error;
    }
  }
}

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

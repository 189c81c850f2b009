import { isNoSpace, NO_SPACE } from '../storage/noSpace';

type Operations = Record<string, (...values: never[]) => unknown>;
type Called<Known extends Operations> = {
  [Name in keyof Known]: (...values: Parameters<Known[Name]>) => Promise<Awaited<ReturnType<Known[Name]>>>;
};
interface Call {
  id: number;
  name: string;
  values: unknown[];
}
type Reply = { id: number; answer: unknown } | { id: number; error: unknown };

const READY = 'ready';

/** Inside a worker: answers the calls that `callWorker` sends. */
export function serveCalls(operations: Operations): void {
  onmessage = async ({ data: { id, name, values } }: MessageEvent<Call>): Promise<void> => {
    let reply: Reply;
    try {
      reply = { id, answer: await operations[name]!(...(values as never[])) };
    } catch (error) {
      reply = { id, error: isNoSpace(error) ? new Error(NO_SPACE) : error };
    }
    postMessage(reply);
  };
  postMessage(READY); // what came before the listener existed would be lost
}

/** Outside: the worker's operations as functions that answer promises. What is called before it is ready waits for it. */
export function callWorker<Known extends Operations>(
  worker: Worker,
): { operations: Called<Known>; ready: Promise<void> } {
  const waiting = new Map<number, { ok: (answer: unknown) => void; failed: (error: unknown) => void }>();
  const ready = new Promise<void>((isReady, failed) => {
    worker.onerror = (event) => failed(new Error(event.message));
    worker.onmessage = ({ data }: MessageEvent<Reply | typeof READY>) => {
      if (data === READY) return isReady();
      const call = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) call?.failed(data.error);
      else call?.ok(data.answer);
    };
  });
  let lastId = 0;
  const ask = async (name: string, values: unknown[]): Promise<unknown> => {
    await ready;
    return new Promise((ok, failed) => {
      waiting.set(++lastId, { ok, failed });
      worker.postMessage({ id: lastId, name, values } satisfies Call);
    });
  };
  const operations = new Proxy({} as Called<Known>, {
    get:
      (_, name: string) =>
      (...values: unknown[]) =>
        ask(name, values),
  });
  return { operations, ready };
}

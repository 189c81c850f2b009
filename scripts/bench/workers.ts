import { Worker } from 'node:worker_threads';

type Ask = (...given: unknown[]) => Promise<unknown>;

interface Reply {
  id: number;
  answer?: unknown;
  error?: Error;
}

/** Calls `answer` of a module in threads of their own, as the phone does with all that takes long. */
export function inWorkers(module: string, count: number): Ask {
  const waiting = new Map<number, { answered: (answer: unknown) => void; failed: (error: Error) => void }>();
  const workers = Array.from({ length: count }, () => {
    const worker = new Worker(new URL('./worker.mjs', import.meta.url), {
      workerData: module,
      env: { ...process.env, NODE_ENV: 'production' },
    });
    worker.on('message', ({ answer, error, id }: Reply) => {
      if (error) waiting.get(id)?.failed(error);
      else waiting.get(id)?.answered(answer);
      waiting.delete(id);
    });
    return worker;
  });
  let last = 0;
  return (...given) =>
    new Promise((answered, failed) => {
      last += 1;
      waiting.set(last, { answered, failed });
      workers[last % count]!.postMessage({ id: last, given });
    });
}

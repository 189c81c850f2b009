import type { AskPgp } from './pgp';
import type { PgpAnswer, PgpJob } from './pgp.worker';
import { WorkerPool } from './WorkerPool';

/** The engine in workers, on all cores but the one that draws. Two at least: a large file must not hold up the chat. */
export function workerPgp(): AskPgp {
  const pool = new WorkerPool<PgpJob, PgpAnswer>(
    () => new Worker(new URL('./pgp.worker.ts', import.meta.url), { type: 'module', name: 'OpenPGP' }),
    Math.max(2, navigator.hardwareConcurrency - 1),
  );
  return (async (...job: PgpJob) => {
    const reply = await pool.run(job);
    if ('answer' in reply) return reply.answer;
    throw Object.assign(new Error(reply.message), reply.code ? { code: reply.code } : {});
  }) as AskPgp;
}

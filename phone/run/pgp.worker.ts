import { type PgpEngine, pgpEngine } from './pgpEngine';

export type PgpJob = [name: keyof PgpEngine, ...given: unknown[]];
export type PgpAnswer = { answer: unknown } | { message: string; code?: string | undefined };

onmessage = async ({ data: [name, ...given] }: MessageEvent<PgpJob>): Promise<void> => {
  try {
    const work = pgpEngine[name] as (...values: unknown[]) => Promise<unknown>;
    const answer = await work(...given);
    postMessage({ answer } satisfies PgpAnswer, { transfer: answer instanceof Uint8Array ? [answer.buffer] : [] });
  } catch (error) {
    const { message, code } = error as Error & { code?: string };
    postMessage({ message, code } satisfies PgpAnswer);
  }
};

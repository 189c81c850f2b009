import type { IncomingMessage } from 'node:http';

/** An answer that the endpoint gives up with. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly headers: Record<string, string> = {},
  ) {
    super(message);
  }
}

export interface Visit {
  readonly request: IncomingMessage;
  readonly method: string;
  /** Path and query as they came. */
  readonly target: string;
  /** What follows the endpoint's own name in the path. */
  readonly segments: string[];
  readonly query: URLSearchParams;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string | number>;
  body?: string | NodeJS.ReadableStream;
}

export type Endpoint = (visit: Visit) => Reply | Promise<Reply>;

export const json = (value: unknown, status = 200): Reply => ({
  status,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(value),
});

/** Splits before decoding, so that an encoded slash never becomes a separator. */
export function parseTarget(target: string): { segments: string[]; query: URLSearchParams } {
  const [path = '', ...query] = target.split('?');
  return { segments: path.split('/').slice(1).map(decodeSegment), query: new URLSearchParams(query.join('?')) };
}

function decodeSegment(segment: string): string {
  try {
    const name = decodeURIComponent(segment);
    // oxlint-disable-next-line no-control-regex
    if (name !== '.' && name !== '..' && !/[/\\\u0000-\u001f]/.test(name)) return name;
  } catch {
    // Falls through to the refusal.
  }
  throw new HttpError(400, 'Bad path');
}

const MAX_FORM_BYTES = 64 * 1024;

export async function readText(request: IncomingMessage, limit = MAX_FORM_BYTES): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > limit) throw new HttpError(413, 'Too long');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString();
}

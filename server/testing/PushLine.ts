import { expect } from 'vitest';
import { WebSocket } from 'ws';
import type { LocalServer } from '../LocalServer';

interface Push {
  id: string;
  token: string;
  data: Record<string, string>;
}

/** The line that a phone keeps open for pushes. */
export class PushLine {
  readonly pushes: Push[] = [];

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (frame: Buffer) => this.pushes.push(JSON.parse(frame.toString()) as Push));
    socket.on('error', () => undefined);
  }

  static async open({ wsServer }: Pick<LocalServer, 'wsServer'>, ...tokens: string[]): Promise<PushLine> {
    const socket = new WebSocket(wsServer.replace(/ws$/, 'push'));
    const line = new PushLine(socket);
    await new Promise((opened, failed) => socket.once('open', opened).once('error', failed));
    socket.send(JSON.stringify({ tokens }));
    return line;
  }

  /** What has come until now, and must be this many. */
  async gets(count: number): Promise<Record<string, string>[]> {
    await expect.poll(() => this.pushes.length, { interval: 5 }).toBe(count);
    return this.pushes.map(({ data }) => data);
  }

  take(): void {
    for (const { id } of this.pushes) this.socket.send(JSON.stringify({ got: id }));
  }

  close(): void {
    this.socket.close();
  }
}

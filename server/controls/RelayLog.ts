/*
 * Keeps the latest frame texts in memory up to a total length, and hands them out parsed and
 * without their secret members. Parsing and stripping happen only on reading. When the total grows
 * too long, the older half goes at once.
 */
import type { Line } from '../connections/Line';
import type { RelayedFrame } from './ServerControls';

const KEPT_LENGTH = 32 * 1024 * 1024;
/** Members of frames that open something. */
const secrets = new Set(['login', 'token', 'transfer_token']);

interface Relayed extends Omit<RelayedFrame, 'frame'> {
  text: string;
}

/** What went over the wires lately, to prove what travelled encrypted. */
export class RelayLog {
  private relayed: Relayed[] = [];
  private length = 0;

  note(direction: RelayedFrame['direction'], line: Line, text: string): void {
    this.relayed.push({ at: Date.now(), direction, accounts: [...line.devices.keys()], text });
    this.length += text.length;
    while (this.length > KEPT_LENGTH) this.forgetHalf();
  }

  read(): RelayedFrame[] {
    return this.relayed.map(({ text, ...about }) => ({ ...about, frame: withoutSecrets(text) }));
  }

  private forgetHalf(): void {
    // Rounding up lets a single entry go too: one text over the limit empties the log, and the
    // loop in `note` ends.
    const forgotten = this.relayed.splice(0, Math.ceil(this.relayed.length / 2));
    for (const { text } of forgotten) this.length -= text.length;
  }
}

function withoutSecrets(text: string): unknown {
  try {
    // A reviver that answers undefined removes the member, however deep it lies.
    return JSON.parse(text, (name, value: unknown) => (secrets.has(name) ? undefined : value));
  } catch {
    return text;
  }
}

import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

export const md5 = (text: string): string => createHash('md5').update(text).digest('hex');

/** Without telling by its time how much of the proof was right. */
export function isSameProof(given: string, expected: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

/** Challenges that are good for one answer. The oldest go first when somebody only asks for them. */
export class Nonces {
  private readonly open = new Set<string>();

  issue(): string {
    const nonce = randomBytes(16).toString('hex');
    this.open.add(nonce);
    for (const oldest of this.open) {
      if (this.open.size <= 10_000) break;
      this.open.delete(oldest);
    }
    return nonce;
  }

  spend(nonce: string): boolean {
    return this.open.delete(nonce);
  }
}

const CRC = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte << 24;
  for (let bit = 0; bit < 8; bit++) value = (value << 1) ^ (value < 0 ? 0x04c11db7 : 0);
  return value >>> 0;
});

function checksum(bytes: Uint8Array): number {
  let sum = 0;
  for (const byte of bytes) sum = ((sum << 8) ^ CRC[(sum >>> 24) ^ byte]!) >>> 0;
  return sum;
}

const FIRST = 2;
const LAST = 4;
/** So many packets of 20 ms make a second: a player can jump to each page. */
const PACKETS_IN_PAGE = 50;
const ascii = (text: string): Uint8Array => new TextEncoder().encode(text);

/** Wraps packets of sound into a file that any player plays, and finds its way in. */
export class OggOpus {
  private readonly pages: Uint8Array[] = [];
  private waiting: Uint8Array[] = [];
  /** At 48 kHz, whatever the sound was sampled at. */
  private samples = 0;

  constructor(
    head: Uint8Array,
    private readonly serial: number,
  ) {
    this.page([head], FIRST, 0);
    const maker = ascii('nuvra');
    const tags = new Uint8Array(8 + 4 + maker.length + 4);
    tags.set(ascii('OpusTags'));
    new DataView(tags.buffer).setUint32(8, maker.length, true);
    tags.set(maker, 12);
    this.page([tags], 0, 0);
  }

  add(packet: Uint8Array, microseconds: number): void {
    if (this.waiting.length === PACKETS_IN_PAGE) this.flush(0);
    this.waiting.push(packet);
    this.samples += Math.round((microseconds * 48) / 1000);
  }

  finish(): Uint8Array {
    this.flush(LAST);
    const file = new Uint8Array(this.pages.reduce((size, page) => size + page.length, 0));
    let at = 0;
    for (const page of this.pages) {
      file.set(page, at);
      at += page.length;
    }
    return file;
  }

  private flush(flags: number): void {
    this.page(this.waiting, flags, this.samples);
    this.waiting = [];
  }

  private page(packets: Uint8Array[], flags: number, position: number): void {
    // A packet's length is told in steps of 255; the step that is smaller ends it.
    const lacing = packets.flatMap(({ length }) => [
      ...Array.from({ length: Math.floor(length / 255) }, () => 255),
      length % 255,
    ]);
    const size = packets.reduce((sum, { length }) => sum + length, 0);
    const page = new Uint8Array(27 + lacing.length + size);
    const view = new DataView(page.buffer);
    page.set(ascii('OggS'));
    page[5] = flags;
    view.setBigUint64(6, BigInt(position), true);
    view.setUint32(14, this.serial, true);
    view.setUint32(18, this.pages.length, true);
    page[26] = lacing.length;
    page.set(lacing, 27);
    let at = 27 + lacing.length;
    for (const packet of packets) {
      page.set(packet, at);
      at += packet.length;
    }
    view.setUint32(22, checksum(page), true);
    this.pages.push(page);
  }
}

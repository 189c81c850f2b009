/** The body of a key as its fingerprint covers it: of a secret key, only the public fields. */
export interface PublicKeyBody {
  isPrimary: boolean;
  body: Uint8Array;
}

const tags = new Map([
  [5, { isPrimary: true, isSecret: true }],
  [6, { isPrimary: true, isSecret: false }],
  [7, { isPrimary: false, isSecret: true }],
  [14, { isPrimary: false, isSecret: false }],
]);

/** The version 4 keys among OpenPGP packets, in their order. Throws for what is none. */
export function publicKeyBodies(packets: Uint8Array): PublicKeyBody[] {
  const bodies: PublicKeyBody[] = [];
  for (let at = 0; at < packets.length; ) {
    const { tag, start, end } = readHeader(packets, at);
    const body = packets.subarray(start, end);
    if (end > packets.length) throw new Error('The last packet is cut off');
    const key = tags.get(tag);
    if (key && body[0] === 4) {
      bodies.push({ isPrimary: key.isPrimary, body: key.isSecret ? withoutSecrets(body) : body });
    }
    at = end;
  }
  return bodies;
}

interface Header {
  tag: number;
  start: number;
  end: number;
}

function readHeader(packets: Uint8Array, at: number): Header {
  const first = packets[at]!;
  if (!(first & 0x80)) throw new Error('No packet begins here');
  const isNew = Boolean(first & 0x40);
  const tag = isNew ? first & 0x3f : (first >> 2) & 0x0f;
  const [octets, length] = isNew ? newLength(packets, at + 1) : oldLength(packets, at + 1, first & 3);
  const start = at + 1 + octets;
  return { tag, start, end: start + length };
}

type Length = [octets: number, length: number];

function newLength(packets: Uint8Array, at: number): Length {
  const first = packets[at] ?? 0;
  if (first < 192) return [1, first];
  if (first < 224) return [2, ((first - 192) << 8) + (packets[at + 1] ?? 0) + 192];
  if (first === 255) return [5, numberAt(packets, at + 1, 4)];
  throw new Error('Keys do not come in parts');
}

function oldLength(packets: Uint8Array, at: number, kind: number): Length {
  if (kind === 3) return [0, packets.length - at];
  const octets = 1 << kind;
  return [octets, numberAt(packets, at, octets)];
}

function numberAt(bytes: Uint8Array, at: number, octets: number): number {
  return bytes.subarray(at, at + octets).reduce((number, byte) => number * 256 + byte, 0);
}

/** Answers where the field behind this place ends. */
type Field = (body: Uint8Array, at: number) => number;
const integer: Field = (body, at) => at + 2 + Math.ceil(numberAt(body, at, 2) / 8);
const octets: Field = (body, at) => at + 1 + (body[at] ?? 0);

const rsa = [integer, integer];
const elgamal = [integer, integer, integer];
const dsa = [integer, integer, integer, integer];
const onCurve = [octets, integer];
const publicFields = new Map<number, Field[]>([
  [1, rsa],
  [2, rsa],
  [3, rsa],
  [16, elgamal],
  [17, dsa],
  [18, [...onCurve, octets]],
  [19, onCurve],
  [22, onCurve],
]);

/** Version, time and algorithm take six octets; the public fields follow. */
function withoutSecrets(body: Uint8Array): Uint8Array {
  const fields = publicFields.get(body[5] ?? 0);
  if (!fields) throw new Error('Unknown kind of key');
  return body.subarray(
    0,
    fields.reduce((at, end) => end(body, at), 6),
  );
}

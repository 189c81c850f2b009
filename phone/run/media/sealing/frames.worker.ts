import { type FrameCounts, FrameDoor } from './FrameDoor';
import { makeSealingKey, type SealingKey } from './sealedFrame';

export interface DoorOptions {
  connection: number;
  door: string;
  way: 'seal' | 'open';
}

export type FrameOrder =
  | {
      ask: number;
      kind: 'key';
      connection: number;
      door: string;
      key: string;
      salt: string;
      keyId: number;
      clearBytes: number;
    }
  | { ask: number; kind: 'count'; connection: number }
  | { ask: number; kind: 'close'; connection: number };

export interface FrameAnswer {
  ask: number;
  error?: string;
  /** By door. */
  counts?: Map<string, FrameCounts>;
}

type EncodedFrame = RTCEncodedAudioFrame | RTCEncodedVideoFrame;
/** Of workers, whose types the page's don't know. */
interface TransformEvent extends Event {
  transformer: { readable: ReadableStream<EncodedFrame>; writable: WritableStream<EncodedFrame>; options: DoorOptions };
}

interface Connection {
  transformers: TransformEvent['transformer'][];
  doors: Map<string, FrameDoor>;
  /** A key that is given to several tracks counts their frames together. */
  keys: Map<string, Promise<SealingKey>>;
}
const connections = new Map<number, Connection>();

function connectionOf(id: number): Connection {
  const known = connections.get(id) ?? {
    transformers: [],
    doors: new Map<string, FrameDoor>(),
    keys: new Map<string, Promise<SealingKey>>(),
  };
  connections.set(id, known);
  return known;
}

function doorOf({ connection, door }: Pick<DoorOptions, 'connection' | 'door'>): FrameDoor {
  const { doors } = connectionOf(connection);
  const known = doors.get(door) ?? new FrameDoor();
  doors.set(door, known);
  return known;
}

addEventListener('rtctransform', (event) => {
  const { transformer } = event as TransformEvent;
  const { options, readable, writable } = transformer;
  // Chromium itself holds them only weakly: one that is collected before its track begins passes nothing on.
  connectionOf(options.connection).transformers.push(transformer);
  const pass = doorOf(options)[options.way];
  const doorway = new TransformStream<EncodedFrame, EncodedFrame>({
    async transform(frame, controller) {
      const passed = await pass(new Uint8Array(frame.data));
      if (!passed) return;
      frame.data = passed.buffer as ArrayBuffer;
      controller.enqueue(frame);
    },
  });
  readable
    .pipeThrough(doorway)
    .pipeTo(writable)
    .catch(() => undefined); // the connection was closed
});

async function follow(order: FrameOrder): Promise<Omit<FrameAnswer, 'ask'>> {
  if (order.kind === 'close') {
    connections.delete(order.connection);
    return {};
  }
  if (order.kind === 'count') {
    const { doors } = connectionOf(order.connection);
    return { counts: new Map([...doors].map(([door, { opened, refused }]) => [door, { opened, refused }])) };
  }
  const { keys } = connectionOf(order.connection);
  const name = `${order.key} ${order.salt} ${order.keyId}`;
  const sealing = keys.get(name) ?? makeSealingKey(order.key, order.salt, order.keyId);
  keys.set(name, sealing);
  doorOf(order).keyed = { sealing: await sealing, clearBytes: order.clearBytes };
  return {};
}

onmessage = ({ data: order }: MessageEvent<FrameOrder>): void => {
  const answer = (given: Omit<FrameAnswer, 'ask'>): void => postMessage({ ...given, ask: order.ask });
  follow(order).then(answer, (error: Error) => answer({ error: error.message }));
};

// A transform that is made before this line is never heard of.
postMessage('ready');

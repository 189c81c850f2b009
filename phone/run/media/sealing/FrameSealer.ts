import type { FrameCounts } from './FrameDoor';
import type { DoorOptions, FrameAnswer, FrameOrder } from './frames.worker';

type Order = FrameOrder extends infer Kind ? (Kind extends FrameOrder ? Omit<Kind, 'ask'> : never) : never;

/** The counts of a connection may be held, as those of its packets are while the network is gone. */
export type HoldCounts = (isHeld: boolean) => void;

/** Seals and opens the frames of calls in a worker, which a busy page does not stop. One serves the whole run. */
export class FrameSealer {
  readonly ready: Promise<void>;
  private readonly worker = new Worker(new URL('./frames.worker.ts', import.meta.url), {
    type: 'module',
    name: 'frames',
  });
  private readonly waiting = new Map<number, (answer: FrameAnswer) => void>();
  private last = 0;
  private lastConnection = 0;

  constructor() {
    this.ready = new Promise((ready, failed) => {
      this.worker.addEventListener('message', () => ready(), { once: true });
      this.worker.addEventListener('error', ({ message }) => failed(new Error(message || 'Frames have no worker')));
    });
    this.ready.catch(() => undefined); // told to whoever opens a connection
    this.worker.addEventListener('message', ({ data }: MessageEvent<FrameAnswer>) => {
      this.waiting.get(data.ask)?.(data);
      this.waiting.delete(data.ask);
    });
  }

  /** Every track of the connection can get a key from now on. */
  follow(connection: RTCPeerConnection): HoldCounts {
    const id = ++this.lastConnection;
    const met = new Set<RTCRtpTransceiver>();
    const meet = (): void => {
      for (const transceiver of connection.getTransceivers()) {
        if (met.has(transceiver)) continue;
        met.add(transceiver);
        this.fitDoors(id, String(met.size), transceiver);
      }
    };
    // A transceiver that has begun without its transforms never gets them.
    const addTrack = connection.addTrack.bind(connection);
    connection.addTrack = (...given) => {
      const sender = addTrack(...given);
      meet();
      return sender;
    };
    const addTransceiver = connection.addTransceiver.bind(connection);
    connection.addTransceiver = (...given) => {
      const transceiver = addTransceiver(...given);
      meet();
      return transceiver;
    };
    connection.addEventListener('track', meet);
    const setRemote = connection.setRemoteDescription.bind(connection);
    connection.setRemoteDescription = async (description: RTCSessionDescriptionInit) => {
      await this.ready;
      await setRemote(description);
      meet();
    };

    const close = connection.close.bind(connection);
    connection.close = () => {
      close();
      void this.ask({ kind: 'close', connection: id });
    };
    return this.countOpened(connection, id);
  }

  private fitDoors(connection: number, name: string, { receiver, sender }: RTCRtpTransceiver): void {
    const fit = (way: DoorOptions['way']): NonNullable<RTCRtpSender['setMediaEncryption']> => {
      const door = `${way} ${name}`;
      const options: DoorOptions = { connection, door, way };
      (way === 'seal' ? sender : receiver).transform = new RTCRtpScriptTransform(this.worker, options);
      return async (key, salt, keyId, clearBytes) => {
        const { error } = await this.ask({ kind: 'key', connection, door, key, salt, keyId, clearBytes });
        if (error !== undefined) throw new Error(error);
      };
    };
    sender.setMediaEncryption = fit('seal');
    receiver.setMediaDecryption = fit('open');
    doors.set(receiver, `open ${name}`);
  }

  private countOpened(connection: RTCPeerConnection, id: number): HoldCounts {
    const read = connection.getStats.bind(connection);
    let isHeld = false;
    let counts = new Map<string, FrameCounts>();
    connection.getStats = async (selector) => {
      const counting =
        isHeld || connection.signalingState === 'closed' ? null : this.ask({ kind: 'count', connection: id });
      const report = await read(selector);
      counts = (await counting)?.counts ?? counts;
      const byMid = new Map(connection.getTransceivers().map(({ mid, receiver }) => [mid, doors.get(receiver) ?? '']));
      const told = new Map<string, Record<string, unknown>>();
      report.forEach((entry: Record<string, unknown>, name: string) => {
        const { opened = 0, refused = 0 } = counts.get(byMid.get(entry['mid'] as string) ?? '') ?? {};
        const sealing = { framesDecrypted: opened, framesRefused: refused };
        told.set(name, entry['type'] === 'inbound-rtp' ? { ...entry, ...sealing } : entry);
      });
      return told as unknown as RTCStatsReport;
    };
    return (hold) => void (isHeld = hold);
  }

  private ask(order: Order): Promise<FrameAnswer> {
    const ask = ++this.last;
    return new Promise((answered) => {
      this.waiting.set(ask, answered);
      this.worker.postMessage({ ...order, ask });
    });
  }
}

const doors = new WeakMap<RTCRtpReceiver, string>();

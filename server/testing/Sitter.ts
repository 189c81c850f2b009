import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import {
  DtlsClient,
  MediaStreamTrack,
  RTCPeerConnection,
  RTCRtpCodecParameters,
  RtpHeader,
  RtpPacket,
  useNACK,
  usePLI,
} from 'werift';
import type { RoomEventName } from '../../src/nuvrartc/wire';
import type { LocalServer } from '../LocalServer';
import { RawClient } from './RawClient';

const connection = (): RTCPeerConnection =>
  new RTCPeerConnection({
    iceServers: [],
    bundlePolicy: 'max-bundle',
    codecs: {
      audio: [new RTCRtpCodecParameters({ mimeType: 'audio/opus', clockRate: 48000, channels: 2, payloadType: 111 })],
      video: [
        new RTCRtpCodecParameters({
          mimeType: 'video/VP8',
          clockRate: 90000,
          payloadType: 96,
          rtcpFeedback: [useNACK(), usePLI()],
        }),
      ],
    },
  });

/**
 * On a busy computer a greeting leaves twice, and so do the answers to it. The library repeats, but takes to be repeated to
 * for a failure. No browser answers in that way.
 */
const ANSWER_TO_GREETING = 3;
const { handleFragmentHandshake } = DtlsClient.prototype;
DtlsClient.prototype.handleFragmentHandshake = function heardOnce(this: DtlsClient, messages) {
  const isNews = this.dtls.flight < ANSWER_TO_GREETING;
  return handleFragmentHandshake.call(
    this,
    messages.filter(({ msg_type }) => isNews || msg_type !== ANSWER_TO_GREETING),
  );
};

interface Received {
  audio: number;
  video: number;
  /** Numbers that were left out. */
  gaps: number;
}

/** A raw client in a conference room, with sound and picture that it makes up. */
export class Sitter {
  readonly session = randomUUID();
  private readonly connections: RTCPeerConnection[] = [];
  private readonly timers: NodeJS.Timeout[] = [];
  private packets = 0;

  private constructor(
    public client: RawClient,
    readonly room: string,
  ) {}

  /** `isSeen`: with the camera on. */
  static async join(client: RawClient, room: string, isSeen = true): Promise<Sitter> {
    const sitter = new Sitter(client, room);
    const publishing = sitter.connect();
    const sound = new MediaStreamTrack({ kind: 'audio' });
    const picture = new MediaStreamTrack({ kind: 'video' });
    for (const track of [sound, picture]) publishing.addTransceiver(track, { direction: 'sendonly' });
    await publishing.setLocalDescription(await publishing.createOffer());
    await client.ask('videoroom-join', {
      ...sitter.stay,
      uri: room,
      sdp: publishing.localDescription!.sdp,
      audio: true,
      video: true,
    });
    await expect.poll(() => sitter.state(), { timeout: 30_000 }).toBe('accepted');
    const sdp = client.of('session-state').find(({ state }) => state === 'accepted')!.sdp!;
    await publishing.setRemoteDescription({ type: 'answer', sdp });
    await expect.poll(() => sitter.state(), { timeout: 30_000 }).toBe('established');
    sitter.timers.push(setInterval(() => sitter.send(sound, isSeen ? picture : null), 20));
    return sitter;
  }

  get stay(): { account: string; session: string } {
    return { account: this.client.account, session: this.session };
  }

  state(): string | undefined {
    return this.client.of('session-state').findLast(({ session }) => session === this.session)?.state;
  }

  hears<Name extends RoomEventName>(name: Name, count = 1): ReturnType<typeof this.client.hears<Name>> {
    return this.client.hears(name, count);
  }

  /** Attaches to somebody; the answer counts what comes from them. */
  async watch(publisher: string, feed: string = randomUUID()): Promise<Received> {
    const received = { audio: 0, video: 0, gaps: 0 };
    await this.client.ask('videoroom-feed-attach', { ...this.stay, publisher, feed });
    const offered = (): string | undefined => this.client.of('feed-attached').find((one) => one.feed === feed)?.sdp;
    await expect.poll(offered).toBeDefined();
    const watching = this.connect();
    watching.onTrack.subscribe((track) => {
      let next: number | null = null;
      track.onReceiveRtp.subscribe(({ header: { sequenceNumber } }) => {
        received[track.kind === 'video' ? 'video' : 'audio'] += 1;
        if (next !== null && sequenceNumber !== next) received.gaps += 1;
        next = (sequenceNumber + 1) & 0xffff;
      });
    });
    await watching.setRemoteDescription({ type: 'offer', sdp: offered()! });
    await watching.setLocalDescription(await watching.createAnswer());
    await this.client.ask('videoroom-feed-answer', { ...this.stay, feed, sdp: watching.localDescription!.sdp });
    return received;
  }

  /** Loses the socket, and is back on another one. */
  async reconnect(server: Pick<LocalServer, 'wsServer'>, calls = [this.session]): Promise<void> {
    this.client.socket.terminate();
    this.client = await RawClient.connect(server, this.client.account);
    await this.client.register('secret', 'phone', calls);
  }

  async go(): Promise<void> {
    for (const timer of this.timers) clearInterval(timer);
    for (const one of this.connections) await one.close();
  }

  private connect(): RTCPeerConnection {
    const one = connection();
    this.connections.push(one);
    return one;
  }

  private send(sound: MediaStreamTrack, picture: MediaStreamTrack | null): void {
    const place = ++this.packets;
    const header = (clock: number): RtpHeader => new RtpHeader({ sequenceNumber: place, timestamp: place * clock });
    // The first bytes of a VP8 key frame; nobody here looks at the rest.
    picture?.writeRtp(new RtpPacket(header(1800), Buffer.from([0x10, 0x00, 0x00])));
    sound.writeRtp(new RtpPacket(header(960), Buffer.from([0xf8, 0xff, 0xfe])));
  }
}

import {
  MediaStream,
  MediaStreamTrack,
  type PeerConfig,
  RTCPeerConnection,
  RTCRtpCodecParameters,
  RtpHeader,
  RtpPacket,
  useNACK,
  useOPUS,
  usePLI,
  useREMB,
} from 'werift';
import type { WireCandidate } from '../../src/nuvrartc/wire';
import { hum } from './hum';
import type { Feed, MediaLink, MediaRelay, Publication } from './Media';
import { narrowVideo, startsKeyFrame, type VideoCodec } from './videoCodecs';

/** Publishers now and then overhear a request for a key frame, and the picture would stand still for seconds. */
const ASK_AGAIN_MS = 500;
const HUM_PACKET_MS = 20;

/** Passes packets on between real WebRTC clients: nothing is decoded on the way. */
export const forwarding: MediaRelay = {
  async publish(offer, connected) {
    const narrowed = narrowVideo(offer);
    const publication = new Forwarded(narrowed.codec, connected);
    try {
      await publication.open(narrowed.offer);
      return publication;
    } catch (error) {
      publication.close();
      throw error;
    }
  },
};

function connectionFor(video: VideoCodec | null): RTCPeerConnection {
  const audio = useOPUS({ payloadType: 111 });
  const feedback = [useNACK(), usePLI(), useREMB()];
  const codecs: PeerConfig['codecs'] = { audio: [audio], video: [] };
  if (video) {
    const { name, parameters } = video;
    const mimeType = `video/${name}`;
    codecs.video = [
      new RTCRtpCodecParameters({ mimeType, clockRate: 90000, payloadType: 96, parameters, rtcpFeedback: feedback }),
    ];
  }
  return new RTCPeerConnection({
    iceServers: [], // the default is a public one
    bundlePolicy: 'max-bundle',
    codecs,
  });
}

/** A steady tone, as if somebody sent it. */
export function publishHum(): Publication {
  const source = new Source(null, async () => {});
  const packets = { audio: 0, video: 0 };
  const began = performance.now();
  const timer = setInterval(() => {
    for (const due = (performance.now() - began) / HUM_PACKET_MS; packets.audio < due; packets.audio += 1) {
      const place = packets.audio;
      const header = new RtpHeader({ ssrc: 1, sequenceNumber: place & 0xffff, timestamp: (place * 960) >>> 0 });
      source.pass(new RtpPacket(header, hum[place % hum.length]!));
    }
  }, HUM_PACKET_MS);
  return {
    answer: '',
    packets,
    isWithheld: false,
    async feed(connected) {
      const feed = new ForwardedFeed(null, [source], connected);
      await feed.open();
      return feed;
    },
    addCandidate: async () => {},
    close: () => clearInterval(timer),
  };
}

abstract class Link implements MediaLink {
  protected readonly connection: RTCPeerConnection;
  private early: WireCandidate[] | null = [];

  constructor(video: VideoCodec | null, connected: () => void) {
    this.connection = connectionFor(video);
    const { unSubscribe } = this.connection.connectionStateChange.subscribe((state) => {
      if (state !== 'connected') return;
      unSubscribe();
      connected();
    });
  }

  async addCandidate(candidate: WireCandidate): Promise<void> {
    if (this.early) this.early.push(candidate);
    else await this.connection.addIceCandidate(candidate);
  }

  close(): void {
    void this.connection.close();
  }

  protected async describe(type: 'offer' | 'answer', sdp: string): Promise<void> {
    await this.connection.setRemoteDescription({ type, sdp });
    const early = this.early ?? [];
    this.early = null;
    for (const candidate of early) await this.connection.addIceCandidate(candidate);
  }

  protected get description(): string {
    return this.connection.localDescription!.sdp;
  }
}

class Forwarded extends Link implements Publication {
  readonly packets = { audio: 0, video: 0 };
  isWithheld = false;
  private readonly tracks: Source[] = [];
  private readonly codec: VideoCodec | null;

  constructor(codec: VideoCodec | null, connected: () => void) {
    super(codec, connected);
    this.codec = codec;
    this.connection.onRemoteTransceiverAdded.subscribe((transceiver) => {
      const { kind, receiver } = transceiver;
      const source = new Source(kind === 'video' ? codec : null, async (ssrc) => receiver.sendRtcpPLI(ssrc));
      this.tracks.push(source);
      transceiver.onTrack.subscribe((track) => {
        track.onReceiveRtp.subscribe((packet) => {
          this.packets[kind === 'video' ? 'video' : 'audio'] += 1;
          if (!this.isWithheld) source.pass(packet);
        });
      });
    });
  }

  async open(offer: string): Promise<void> {
    await this.describe('offer', offer);
    await this.connection.setLocalDescription(await this.connection.createAnswer());
  }

  get answer(): string {
    return this.description;
  }

  async feed(connected: () => void): Promise<Feed> {
    const feed = new ForwardedFeed(this.codec, this.tracks, connected);
    await feed.open();
    return feed;
  }

  override close(): void {
    for (const track of this.tracks) track.end();
    super.close();
  }
}

/** One track of a publisher, and where it goes. */
class Source {
  readonly codec: VideoCodec | null;
  private readonly askForKeyFrame: (ssrc: number) => Promise<void>;
  private readonly outlets = new Set<Outlet>();
  private ssrc: number | null = null;
  private asking: NodeJS.Timeout | null = null;

  /** Sound has no codec to choose. */
  constructor(codec: VideoCodec | null, askForKeyFrame: (ssrc: number) => Promise<void>) {
    this.codec = codec;
    this.askForKeyFrame = askForKeyFrame;
  }

  pass(packet: RtpPacket): void {
    this.ssrc = packet.header.ssrc;
    packet.header.extensions = []; // their numbers belong to the publisher's own connection
    const isKey = this.codec !== null && startsKeyFrame(this.codec, packet.payload);
    for (const outlet of this.outlets) outlet.pass(packet, isKey);
    if (isKey && !this.isAwaited) this.end(); // whoever comes next asks at once
  }

  add(outlet: Outlet): void {
    this.outlets.add(outlet);
  }

  remove(outlet: Outlet): void {
    this.outlets.delete(outlet);
  }

  /** Asks until nobody waits any more. */
  refresh(): void {
    if (this.asking) return;
    const ask = (): void => {
      if (!this.isAwaited) return this.end();
      if (this.ssrc !== null) void this.askForKeyFrame(this.ssrc).catch(() => {}); // the publisher is leaving
    };
    this.asking = setInterval(ask, ASK_AGAIN_MS);
    ask();
  }

  end(): void {
    if (this.asking) clearInterval(this.asking);
    this.asking = null;
  }

  private get isAwaited(): boolean {
    return [...this.outlets].some((outlet) => outlet.wantsKeyFrame);
  }
}

/** One track on its way to one listener. */
class Outlet {
  readonly track: MediaStreamTrack;
  wantsKeyFrame = false;
  private isOpen = false;
  private isShown = true;
  private leftOut = 0;
  private last: number | null = null;
  private beginsAnew = false;

  constructor(readonly source: Source) {
    this.track = new MediaStreamTrack({ kind: source.codec ? 'video' : 'audio' });
  }

  open(): void {
    this.isOpen = true;
    this.begin();
  }

  show(isShown: boolean): void {
    this.isShown = isShown;
    this.begin();
  }

  /** The listener lost the thread. */
  renew(): void {
    this.wantsKeyFrame = this.isOpen && this.isShown;
    if (this.wantsKeyFrame) this.source.refresh();
  }

  pass(packet: RtpPacket, isKey: boolean): void {
    if (isKey) this.wantsKeyFrame = false;
    if (!this.isOpen || !this.isShown || (this.beginsAnew && !isKey)) return;
    // Whoever was left out must not take it for lost, and ask for it.
    if (this.beginsAnew && this.last !== null) this.leftOut = packet.header.sequenceNumber - this.last - 1;
    this.beginsAnew = false;
    const copy = packet.clone(); // sending rewrites the header
    copy.header.sequenceNumber = (packet.header.sequenceNumber - this.leftOut) & 0xffff;
    this.last = copy.header.sequenceNumber;
    this.track.writeRtp(copy);
  }

  /** A picture can only begin with a key frame. */
  private begin(): void {
    if (!this.source.codec) return;
    this.beginsAnew = true;
    this.renew();
  }
}

class ForwardedFeed extends Link implements Feed {
  private readonly outlets: Outlet[];

  constructor(codec: VideoCodec | null, sources: Source[], connected: () => void) {
    super(codec, () => {
      for (const outlet of this.outlets) outlet.open();
      connected();
    });
    const stream = new MediaStream();
    this.outlets = sources.map((source) => {
      const outlet = new Outlet(source);
      source.add(outlet);
      const { sender } = this.connection.addTransceiver(outlet.track, { direction: 'sendonly', streams: [stream] });
      sender.onPictureLossIndication.subscribe(() => outlet.renew());
      return outlet;
    });
  }

  async open(): Promise<void> {
    await this.connection.setLocalDescription(await this.connection.createOffer());
  }

  get offer(): string {
    return this.description;
  }

  takeAnswer(sdp: string): Promise<void> {
    return this.describe('answer', sdp);
  }

  showVideo(isShown: boolean): void {
    for (const outlet of this.outlets) if (outlet.source.codec) outlet.show(isShown);
  }

  override close(): void {
    for (const outlet of this.outlets) outlet.source.remove(outlet);
    super.close();
  }
}

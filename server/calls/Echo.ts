import type { RTCPeerConnection } from 'werift';
import type { Call } from './Call';
import type { Candidates, End, MediaCounts } from './End';

/** Answers every call, and sends back all that it hears and sees. */
export class Echo implements End {
  private connection: RTCPeerConnection | null = null;
  /** One thing at a time: candidates come while the offer is still worked on. */
  private work: Promise<void> = Promise.resolve();
  private isOver = false;
  private readonly counted: MediaCounts = { received: 0, sent: 0 };

  constructor(private readonly call: Call) {}

  offer({ sdp }: Parameters<End['offer']>[0]): void {
    this.next(async () => {
      this.connection = await createEchoingConnection(this.counted);
      this.call.answer(this, await this.answerTo(sdp), []);
    });
  }

  change({ state }: Parameters<End['change']>[0]): void {
    if (state !== 'terminated') return;
    this.isOver = true;
    void this.connection?.close();
  }

  update(sdp: string): void {
    this.next(async () => this.call.otherSideOf(this)?.answerUpdate(await this.answerTo(sdp)));
  }

  answerUpdate(): void {}

  addCandidates(candidates: Candidates): void {
    for (const candidate of candidates) {
      if (candidate.candidate) this.next(async () => this.connection?.addIceCandidate(candidate));
    }
  }

  say(): void {}

  counts(): MediaCounts {
    return this.counted;
  }

  private async answerTo(sdp: string): Promise<string> {
    const connection = this.connection!;
    await connection.setRemoteDescription({ type: 'offer', sdp });
    await connection.setLocalDescription(await connection.createAnswer());
    return connection.localDescription!.sdp;
  }

  private next(step: () => Promise<unknown>): void {
    this.work = this.work.then(async () => {
      if (this.isOver) return;
      try {
        await step();
      } catch (error) {
        console.error('The echo failed:', error);
        this.call.leave(this, '488 Not Acceptable Here');
      }
    });
  }
}

/** Loads its library only when somebody calls: that takes a moment, and most servers in tests never need it. */
async function createEchoingConnection(counted: MediaCounts): Promise<RTCPeerConnection> {
  const werift = await import('werift');
  const { MediaStreamTrack, RtpPacket, useNACK, useOPUS, usePLI, useREMB, useVP8 } = werift;
  const connection = new werift.RTCPeerConnection({
    iceServers: [], // the default asks a public one
    bundlePolicy: 'max-bundle',
    codecs: {
      audio: [useOPUS({ payloadType: 111 })],
      // Without the other kinds of feedback, which this library would answer so that pictures get tiny.
      video: [useVP8({ payloadType: 96, rtcpFeedback: [useNACK(), usePLI(), useREMB()] })],
    },
  });
  connection.onRemoteTransceiverAdded.subscribe((transceiver) => {
    const back = new MediaStreamTrack({ kind: transceiver.kind });
    transceiver.sender.registerTrack(back);
    transceiver.setDirection('sendrecv');
    transceiver.onTrack.subscribe((track) => {
      track.onReceiveRtp.subscribe((packet) => {
        const copy = RtpPacket.deSerialize(packet.serialize()); // sending rewrites the header
        copy.header.extensions = []; // their numbers are the caller's
        back.writeRtp(copy);
        counted.received += 1;
        counted.sent += 1;
      });
      transceiver.sender.onPictureLossIndication.subscribe(() => {
        if (track.ssrc) void transceiver.receiver.sendRtcpPLI(track.ssrc);
      });
    });
  });
  return connection;
}

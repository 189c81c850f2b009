import { phone } from '../platform/phone';
import { channel } from './channel';

const log = channel('nuvrartc:Conference');

/** The camera, the microphone and at times the screen that the user sends into a room. */
export class PublishedTracks {
  sharesScreen = false;
  readonly #senders: () => RTCRtpSender[];
  #stream: MediaStream | null = null;
  /** The camera, while the screen is shown in its place. */
  #setAside: MediaStreamTrack | null = null;

  constructor(senders: () => RTCRtpSender[]) {
    this.#senders = senders;
  }

  /** One stream with all that is published and alive. */
  gather(): MediaStream {
    const stream = this.#collection;
    for (const { track } of this.#senders()) {
      if (!track) continue;
      if (track.readyState === 'ended') stream.removeTrack(track);
      else stream.addTrack(track);
    }
    return stream;
  }

  scale(track: MediaStreamTrack | MediaStream, factor: number): void {
    const sender = this.#senderOf(track);
    if (!sender) return;
    log('Scaling track by %d', factor);
    const parameters = sender.getParameters();
    const [encoding] = parameters.encodings;
    parameters.encodings = [{ ...encoding, scaleResolutionDownBy: factor }];
    sender.setParameters(parameters).then(
      () => log('Encodings in force: %o', sender.getParameters().encodings),
      (error: unknown) => log('Error scaling track: %s', error),
    );
  }

  replace(
    old: MediaStreamTrack | null,
    track: MediaStreamTrack | null,
    keepOld: boolean,
    done?: (replaced: true) => void,
  ): void {
    this.#senderOf(old)
      ?.replaceTrack(track)
      .then(
        () => {
          if (keepOld) this.#setAside = old;
          else {
            old?.stop();
            if (track === this.#setAside) this.#setAside = null;
          }
          if (old) this.#collection.removeTrack(old);
          if (track) this.#collection.addTrack(track);
          done?.(true);
        },
        (error: unknown) => log('Error replacing track: %s', error),
      );
  }

  showScreen(screen: MediaStreamTrack): void {
    this.replace(this.#picture, screen, true, () => {
      this.sharesScreen = true;
    });
  }

  hideScreen(): void {
    this.replace(this.#picture, this.#setAside, false);
    this.sharesScreen = false;
  }

  stop(): void {
    for (const { track } of this.#senders()) track?.stop();
    this.#setAside?.stop();
  }

  get #collection(): MediaStream {
    this.#stream ??= phone.webrtc!.createStream();
    return this.#stream;
  }

  get #picture(): MediaStreamTrack | null {
    return this.gather().getVideoTracks()[0] ?? null;
  }

  /** The last one when nobody sends the track: the picture, since sound is added first. */
  #senderOf(track: MediaStreamTrack | MediaStream | null): RTCRtpSender | undefined {
    const senders = this.#senders();
    return senders.find((sender) => sender.track === track) ?? senders.at(-1);
  }
}

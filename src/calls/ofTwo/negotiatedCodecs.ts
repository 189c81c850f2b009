export interface NegotiatedCodecs {
  audio?: { name: string; sampleRate: number };
  video?: { name: string };
}

type Kind = keyof NegotiatedCodecs;

/** The codecs that both sides agreed on, out of the session description that was the answer. */
export function negotiatedCodecs(answer: string): NegotiatedCodecs {
  const codecs: NegotiatedCodecs = {};
  for (const section of answer.split(/^(?=m=)/m)) {
    const media = /^m=(audio|video) ([1-9]\d*)\S* \S+ (\S+)/.exec(section);
    if (!media) continue; // another kind, or refused: its port is 0
    const kind = media[1] as Kind;
    if (codecs[kind]) continue;
    const [, name, rate] = new RegExp(`^a=rtpmap:${media[3]} ([^/\\s]+)(?:/(\\d+))?`, 'm').exec(section) ?? [];
    if (!name) continue;
    // G722 samples at 16000; its clock rate says 8000 because of an old mistake in the standard.
    if (kind === 'audio') codecs.audio = { name, sampleRate: /^g722$/i.test(name) ? 16_000 : Number(rate) };
    else codecs.video = { name };
  }
  return codecs;
}

/** Moves a codec to the front of a description's audio or video: the other side takes the first that it knows. */
export function preferCodec(sdp: string, kind: 'audio' | 'video', codec: string): string {
  return sdp
    .split(/(?=^m=)/m)
    .map((section) => (section.startsWith(`m=${kind} `) ? reorder(section, codec) : section))
    .join('');
}

function reorder(section: string, codec: string): string {
  const preferred = new Set(
    [...section.matchAll(/^a=rtpmap:(\d+) ([^/\s]+)/gm)]
      .filter(([, , name]) => name?.toLowerCase() === codec.toLowerCase())
      .map(([, payload]) => payload!),
  );
  return section.replace(/^(m=\S+ \S+ \S+) (.*)$/m, (_line, start: string, payloads: string) => {
    const all = payloads.trim().split(' ');
    const [first, rest] = [all.filter((one) => preferred.has(one)), all.filter((one) => !preferred.has(one))];
    return [start, ...first, ...rest].join(' ');
  });
}

import { h264ProfileLevelName } from './h264Profile';

const noPictures = new Set(['rtx', 'red', 'ulpfec', 'flexfec-03', 'cn']);

/** The codec that a description prefers for pictures, as "VP8" or "H264/42e01f". */
export function firstVideoCodec(sdp: string | null | undefined): string | null {
  const section = sdp?.split(/\r?\n(?=m=)/).find((one) => one.startsWith('m=video'));
  const payloads = /^m=video +\d+ +\S+ +([\d ]+?) *(?:\r?\n|$)/.exec(section ?? '')?.[1]?.split(/ +/) ?? [];
  for (const payload of payloads) {
    const name = new RegExp(`^a=rtpmap:${payload} ([^/\\s]+)`, 'm').exec(section!)?.[1];
    if (!name || noPictures.has(name.toLowerCase())) continue;
    const profile = new RegExp(`^a=fmtp:${payload} .*?profile-level-id=([\\da-f]{6})`, 'im').exec(section!)?.[1];
    return profile ? `${name}/${profile}` : name;
  }
  return null;
}

/** What the room offers and this phone can't show. */
export function unsupportedCodec({ _pc }: { _pc: RTCPeerConnection | null }): string | null {
  const { localDescription, remoteDescription } = _pc ?? {};
  if (!localDescription || !remoteDescription) return null;
  const offered = firstVideoCodec(remoteDescription.sdp);
  return offered && firstVideoCodec(localDescription.sdp) === null ? readable(offered) : null;
}

/** For the log: which codec a connection has agreed on. */
export function codecLabel(connection: RTCPeerConnection | null): string {
  if (!connection) return '?';
  const own = firstVideoCodec(connection.localDescription?.sdp);
  if (own) return compact(own);
  const offered = firstVideoCodec(connection.remoteDescription?.sdp);
  return offered ? `none(remote:${compact(offered)})` : 'none';
}

const profileIn = (codec: string): [profile: string, level: string] | null => {
  const profile = /^h264\/([\da-f]{6})$/i.exec(codec)?.[1];
  const level = profile ? h264ProfileLevelName(profile) : null;
  return profile && level ? [profile, level] : null;
};

function readable(codec: string): string {
  const [profile, level] = profileIn(codec) ?? [];
  return level ? `${codec.split('/')[0]} ${level} (${profile})` : codec;
}

function compact(codec: string): string {
  const [, level] = profileIn(codec) ?? [];
  return level ? `${codec}(${level.replace(/ /g, '-')})` : codec;
}

import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

test.each(['VP8', 'VP9', 'AV1'])(
  '%s and sound stay whole while they begin to be sealed, and other keys open nothing',
  async (codec) => {
    const phone = await openPhone('alice');
    await phone.controls.setPermission('microphone', 'granted');
    await phone.controls.setPermission('camera', 'granted');
    const seen = await phone.inApp(async ({ webrtc }, codec) => {
      const stream = await webrtc!.getUserMedia({ audio: true, video: true });
      const [one, other] = [0, 1].map(() => webrtc!.createPeerConnection({}, { sealsFrames: true })) as [
        RTCPeerConnection,
        RTCPeerConnection,
      ];
      one.addEventListener('icecandidate', ({ candidate }) => void other.addIceCandidate(candidate ?? undefined));
      other.addEventListener('icecandidate', ({ candidate }) => void one.addIceCandidate(candidate ?? undefined));
      for (const track of stream.getTracks()) one.addTrack(track, stream);
      const codecs = RTCRtpReceiver.getCapabilities('video')!.codecs;
      one.getTransceivers()[1]!.setCodecPreferences(codecs.filter(({ mimeType }) => mimeType === `video/${codec}`));
      await one.setLocalDescription();
      await other.setRemoteDescription(one.localDescription!);
      await other.setLocalDescription();
      await one.setRemoteDescription(other.localDescription!);

      type Figures = { opened: number[]; pictures: number; sound: number; refused: number };
      const read = async (): Promise<Figures> => {
        const figures: Figures = { opened: [], pictures: 0, sound: 0, refused: 0 };
        (await other.getStats()).forEach((entry) => {
          if (entry.type !== 'inbound-rtp') return;
          figures.opened.push(entry.framesDecrypted);
          figures.pictures += entry.framesDecoded ?? 0;
          figures.sound += entry.totalAudioEnergy ?? 0;
          figures.refused += entry.framesRefused;
        });
        return figures;
      };
      const until = async (isSo: (figures: Figures) => boolean): Promise<boolean> => {
        for (const end = Date.now() + 45_000; Date.now() < end; await new Promise((go) => setTimeout(go, 100)))
          if (isSo(await read())) return true;
        return false;
      };
      const clear = codec === 'AV1' ? 1 : 3;
      const key = '00112233445566778899aabbccddeeff';
      const useKey = async (receiving: string): Promise<void> => {
        for (const [at, { receiver }] of other.getTransceivers().entries())
          await receiver.setMediaDecryption!(receiving, '0011223344556677', 1, at * clear);
      };
      const inTheClear = await until(({ pictures, sound }) => pictures > 5 && sound > 0);
      await useKey(key);
      const { pictures } = await read();
      const stillClear = await until((now) => now.pictures > pictures + 5);
      const before = await read();
      for (const [at, { sender }] of one.getTransceivers().entries())
        await sender.setMediaEncryption!(key, '0011223344556677', 1, at * clear);
      const sealed = await until(
        (now) => now.opened.every((count) => count > 20) && now.pictures > before.pictures + 20,
      );
      const { refused: gaps } = await read();
      await useKey(key.replace('00', 'ff'));
      // What was opened before may still be drawn; then one frame after the other is refused.
      const refusesAll = async (): Promise<boolean> => {
        const last = await read();
        await until((now) => now.refused > last.refused + 20);
        const now = await read();
        return now.pictures === last.pictures && String(now.opened) === String(last.opened);
      };
      const opensNothing = (await refusesAll()) || (await refusesAll());
      const refused = await other.getTransceivers()[0]!.receiver.setMediaDecryption!('short', '', 1, 0).catch(
        () => 'refused',
      );
      return {
        inTheClear,
        stillClear,
        sealed,
        gaps,
        refused,
        opensNothing,
      };
    }, codec);
    expect(seen).toEqual({
      inTheClear: true,
      stillClear: true,
      sealed: true,
      gaps: 0,
      refused: 'refused',
      opensNothing: true,
    });
  },
);

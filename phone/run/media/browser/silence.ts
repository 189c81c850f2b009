type Direction = RTCRtpTransceiverDirection;

/**
 * Takes the sound and pictures off a connection, as a lost network would, and gives them back. The transceivers become
 * inactive by an offer that this page answers itself, so the other side need not be there. Descriptions that the app
 * applies meanwhile wait for their turn.
 */
export function silencer(connection: RTCPeerConnection): (isSilent: boolean) => void {
  let wanted = false;
  let isSilent = false;
  let work: Promise<unknown> = Promise.resolve();
  let before = new Map<RTCRtpTransceiver, Direction>();
  let remote: string | null = null;
  let frozen: Map<string, number> | null = null;
  const streamsOf = new Map<MediaStreamTrack, readonly MediaStream[]>();
  connection.addEventListener('track', ({ streams, track }) => streamsOf.set(track, streams));

  const setLocal = connection.setLocalDescription.bind(connection);
  const setRemote = connection.setRemoteDescription.bind(connection);
  const getStats = connection.getStats.bind(connection);

  async function agreeAlone(sdp: string): Promise<void> {
    await setLocal(await connection.createOffer());
    await setRemote({ type: 'answer', sdp });
  }

  async function settle(): Promise<void> {
    if (wanted === isSilent || connection.signalingState !== 'stable' || !connection.remoteDescription) return;
    if (wanted) {
      frozen = await audioPackets(getStats);
      // Who was called keeps their role in the sealing, which the page's own offers no longer tell.
      const role = /^a=setup:active/m.test(connection.currentLocalDescription?.sdp ?? '') ? 'passive' : 'active';
      remote = connection.remoteDescription.sdp.replace(/^a=setup:actpass/gm, `a=setup:${role}`);
      before = new Map(connection.getTransceivers().map((transceiver) => [transceiver, transceiver.direction]));
      for (const transceiver of before.keys())
        if (transceiver.currentDirection !== 'stopped') transceiver.direction = 'inactive';
      await agreeAlone(remote.replace(/^a=(sendrecv|sendonly|recvonly)/gm, 'a=inactive'));
      // The browser has taken them away. When a network is lost, nobody does: the last frame stays in sight.
      for (const [track, streams] of streamsOf) for (const stream of streams) stream.addTrack(track);
    } else {
      for (const [transceiver, direction] of before)
        if (transceiver.currentDirection !== 'stopped') transceiver.direction = direction;
      await agreeAlone(remote!);
      frozen = null;
    }
    isSilent = wanted;
  }

  const inTurn = <Result>(step: () => Promise<Result>): Promise<Result> => {
    const done = work.then(step);
    work = done.catch(() => undefined);
    return done;
  };
  const look = (): void => {
    void inTurn(settle).catch((error: unknown) => {
      if (connection.signalingState !== 'closed') console.warn('The media follow the network no longer:', error);
    });
  };
  connection.setLocalDescription = ((...given: []) => inTurn(() => setLocal(...given))) as typeof setLocal;
  connection.setRemoteDescription = ((...given: [RTCSessionDescriptionInit]) =>
    inTurn(() => setRemote(...given))) as typeof setRemote;
  connection.addEventListener('signalingstatechange', () => {
    if (wanted !== isSilent) look();
  });

  /** Packets of sound still arrive at the page and are counted, though nobody hears them. */
  connection.getStats = async (selector) => {
    const report = await getStats(selector);
    if (!frozen) return report;
    const silent = new Map<string, Record<string, unknown>>();
    report.forEach((entry: Record<string, unknown>, id: string) => {
      const packetsReceived = frozen?.get(id);
      silent.set(id, packetsReceived === undefined ? entry : { ...entry, packetsReceived });
    });
    return silent as unknown as RTCStatsReport;
  };
  return (isToBeSilent) => {
    wanted = isToBeSilent;
    look();
  };
}

async function audioPackets(getStats: RTCPeerConnection['getStats']): Promise<Map<string, number>> {
  const packets = new Map<string, number>();
  (await getStats()).forEach((entry: { id: string; type: string; kind?: string; packetsReceived?: number }) => {
    if (entry.type === 'inbound-rtp' && entry.kind === 'audio') packets.set(entry.id, entry.packetsReceived ?? 0);
  });
  return packets;
}

/** Sound to and from the exchange: one connection a call. */
export async function openConnection(input: MediaStream | undefined) {
  const peer = new RTCPeerConnection();
  const { sender, receiver } = peer.addTransceiver("audio", { direction: "sendrecv" });
  await sender.replaceTrack(input?.getAudioTracks()[0] ?? null);
  // Doesn't wait for this side's network addresses: it connects to the exchange, which learns them from that.
  await peer.setLocalDescription();
  return {
    offer: peer.localDescription!.sdp,
    remote: new MediaStream([receiver.track]),
    complete: (answer: string) => peer.setRemoteDescription({ type: "answer", sdp: answer }),
    speakFrom: (stream: MediaStream | undefined) => sender.replaceTrack(stream?.getAudioTracks()[0] ?? null),
    stats: () => peer.getStats(),
    close: () => peer.close(),
  };
}

export type Connection = Awaited<ReturnType<typeof openConnection>>;

/*
 * Turns a device's connection offer into a party that can speak and hear on a call. Incoming
 * packets are decoded into an inlet, from which speak takes one frame at a time; hear encodes a
 * frame and sends it as one packet. Both directions use the same connection, which lives until
 * close.
 */
import {
  MediaStreamTrack,
  type PeerConfig,
  RTCPeerConnection,
  RTCRtpCodecParameters,
  RtpHeader,
  RtpPacket,
} from "werift";
import { Inlet, type Party } from "./party";
import { FRAME_SAMPLES, type Frame } from "./sound/frame";
import { decodeG711, encodeG711 } from "./sound/g711";

const PAYLOAD_TYPE = 0;

/** Telephone sound, over addresses of this machine only. */
export const CONNECTION: Partial<PeerConfig> = {
  codecs: {
    audio: [
      new RTCRtpCodecParameters({ mimeType: "audio/PCMU", clockRate: 8000, channels: 1, payloadType: PAYLOAD_TYPE }),
    ],
  },
  iceServers: [],
  iceUseIpv6: false,
  iceAdditionalHostAddresses: ["127.0.0.1"],
};

/** A member's device on a call: its sound is sent and received over one connection. */
export interface Leg extends Party {
  /** The connection's answer, which the device needs to complete it. */
  readonly answer: string;
  close(): void;
}

export async function openLeg(offer: string): Promise<Leg> {
  const connection = new RTCPeerConnection(CONNECTION);
  const inlet = new Inlet();
  const outlet = new MediaStreamTrack({ kind: "audio" });
  connection.onTrack.subscribe((track) => {
    track.onReceiveRtp.subscribe(({ payload }) => inlet.push(decodeG711(payload)));
  });
  // Added before the answer is created, so that the answer covers sending as well as receiving.
  connection.addTransceiver(outlet, { direction: "sendrecv" });
  await connection.setRemoteDescription({ type: "offer", sdp: offer });
  await connection.setLocalDescription(await connection.createAnswer());

  let sequenceNumber = 0;
  let timestamp = 0;
  return {
    answer: connection.localDescription!.sdp,
    speak: () => inlet.take(),
    hear: (frame: Frame) => {
      // Both counters move on even while nothing is sent, so that the time before the connection
      // stands isn't lost from the numbering. They wrap at the size of their RTP fields: 65,535 is
      // followed by 0.
      sequenceNumber = (sequenceNumber + 1) % 65_536;
      timestamp = (timestamp + FRAME_SAMPLES) % 2 ** 32;
      if (connection.connectionState !== "connected") return;
      const header = new RtpHeader({ payloadType: PAYLOAD_TYPE, sequenceNumber, timestamp });
      outlet.writeRtp(new RtpPacket(header, encodeG711(frame)));
    },
    close: () => void connection.close(),
  };
}

import { IPC } from "../channels";
import type { Window } from "../shell/port";
import { UNAVAILABLE, voiceErrorResponse, type VoicePacket } from "./voice-packets";

const MAX_QUEUE = 200;

export type Publish = (packet: VoicePacket) => void;

/**
 * Sends packets to one audio page. They wait until the page listens; a packet that can't be delivered is answered with
 * a refusal.
 */
export interface AudioLine {
  send: (packet: VoicePacket) => void;
  /** The page has started to listen. */
  open: () => void;
  /** The page is gone or about to go: waiting packets won't be delivered. */
  close: () => void;
}

export function makeAudioLine(window: Window, publish: Publish): AudioLine {
  const queue: VoicePacket[] = [];
  let ready = false;

  const deliver = (packet: VoicePacket) => {
    if (window.destroyed() || window.page.gone()) refusePacket(packet, publish);
    else window.page.send(IPC.voiceMessage.name, packet);
  };

  return {
    send: (packet) => {
      if (ready) deliver(packet);
      else if (queue.length < MAX_QUEUE) queue.push(packet);
      else refusePacket(packet, publish);
    },
    open: () => {
      ready = true;
      for (const packet of queue.splice(0)) deliver(packet);
    },
    close: () => {
      for (const packet of queue.splice(0)) refusePacket(packet, publish);
    },
  };
}

/** Only requests have a sender that waits for an answer. */
export function refusePacket(packet: VoicePacket, publish: Publish): void {
  if (packet.kind === "request") publish(voiceErrorResponse(packet.id!, UNAVAILABLE));
}

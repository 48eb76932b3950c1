import { IPC } from "../channels";
import type { Window } from "../shell/port";
import { UNAVAILABLE, voiceErrorResponse, type VoicePacket } from "./voice-packets";

const MAX_QUEUE = 200;

export type Publish = (packet: VoicePacket) => void;

/** The way into one audio page: packets wait until it listens, and none is lost without a word. */
export interface AudioLine {
  send: (packet: VoicePacket) => void;
  /** The page listens now. */
  open: () => void;
  /** The page is gone or going: nothing of what waits will reach it. */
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

/** Only requests have someone waiting. */
export function refusePacket(packet: VoicePacket, publish: Publish): void {
  if (packet.kind === "request") publish(voiceErrorResponse(packet.id!, UNAVAILABLE));
}

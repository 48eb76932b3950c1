import { Effect, type Scope } from "effect";
import { listenTo, type PhoneCall } from "../devices/surface";

export interface CallAudio {
  /** Sets the sound of the call as its entry says. */
  readonly apply: () => void;
}

/** A held call stays connected, but is silent in both directions; a muted one is silent only for the other party. */
export const callAudio = (
  call: PhoneCall,
  isHeld: () => boolean,
  isMuted: () => boolean,
): Effect.Effect<CallAudio, never, Scope.Scope> => {
  const players = new Set<HTMLAudioElement>();
  const apply = () => {
    const held = isHeld();
    call.mute(held || isMuted());
    for (const track of call.getRemoteStream()?.getAudioTracks() ?? []) track.enabled = !held;
    for (const player of players) player.muted = held;
  };
  const attach = () => {
    apply();
    return listenTo(call, {
      accept: apply,
      reconnected: apply,
      audio: (player) => {
        players.add(player);
        apply();
      },
    });
  };
  const release = (off: () => void) =>
    Effect.sync(() => {
      off();
      players.clear();
    });
  return Effect.as(Effect.acquireRelease(Effect.sync(attach), release), { apply });
};

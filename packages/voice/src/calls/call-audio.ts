import { Effect, type Scope } from "effect";
import { listenTo, type PhoneCall } from "../devices/surface";

export interface CallAudio {
  /** Brings the call's sound in line with its entry. */
  readonly apply: () => void;
}

/** A held call is silent both ways while it stays connected; a muted one only towards the other party. */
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

import type { ConnectedLeg } from "./legs";
import type { Line } from "./line";

/** A call that rings on every device of one member. */
export interface Ring {
  readonly membershipId: string;
  readonly voiceCallId: string;
  readonly from: string;
  readonly to: string;
  readonly onTaken: (leg: ConnectedLeg) => void;
  readonly onUnanswered: (why: "declined" | "ignored") => void;
}

interface Ringing {
  readonly ring: Ring;
  readonly patience: ReturnType<typeof setTimeout>;
  /** Each device gets its own token, which tells on which one the call was answered. */
  readonly tokens: Map<Line, string>;
}

/** Keeps which devices can ring, and which calls are ringing. */
export function makeRings() {
  const registered = new Set<Line>();
  const ringing = new Set<Ringing>();

  const ringAt = (line: Line, { ring, tokens }: Ringing) => {
    const connectToken = crypto.randomUUID();
    const { from, to, voiceCallId } = ring;
    tokens.set(line, connectToken);
    line.send({ type: "incoming", connectToken, from, to, voiceCallId });
  };

  /** The device that answered stops ringing by itself. */
  const stop = (entry: Ringing, taken?: string): Ring | undefined => {
    if (!ringing.delete(entry)) return undefined;
    clearTimeout(entry.patience);
    for (const [line, connectToken] of entry.tokens) {
      if (connectToken !== taken) line.send({ type: "cancelled", connectToken });
    }
    return entry.ring;
  };

  /** Only the member whose devices ring may answer or decline the call. */
  const find = (connectToken: string, { membershipId }: Line) =>
    [...ringing].find(
      ({ ring, tokens }) => ring.membershipId === membershipId && [...tokens.values()].includes(connectToken),
    );

  return {
    /** A device that registers while a call is ringing rings too. */
    register: (line: Line) => {
      registered.add(line);
      line.send({ type: "registered" });
      for (const entry of ringing) if (entry.ring.membershipId === line.membershipId) ringAt(line, entry);
    },
    unregister: (line: Line) => void registered.delete(line),
    /** Returns a function that ends the ringing. */
    start: (ring: Ring, patienceMs: number): (() => void) => {
      const entry: Ringing = {
        ring,
        tokens: new Map(),
        patience: setTimeout(() => stop(entry)?.onUnanswered("ignored"), patienceMs),
      };
      ringing.add(entry);
      for (const line of registered) if (line.membershipId === ring.membershipId) ringAt(line, entry);
      return () => void stop(entry);
    },
    take: (connectToken: string, line: Line): Ring | undefined => {
      const entry = find(connectToken, line);
      return entry && stop(entry, connectToken);
    },
    decline: (connectToken: string, line: Line): void => {
      const entry = find(connectToken, line);
      if (entry) stop(entry, connectToken)?.onUnanswered("declined");
    },
  };
}

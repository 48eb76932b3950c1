import { type ExchangeError, RECONNECT_MS } from "@velto/voice/exchange/protocol";
import type { Leg } from "./leg";
import type { Line } from "./line";

/** A member's side of a call. It survives an interrupted line for a while. */
export interface MemberLeg {
  readonly id: string;
  readonly membershipId: string;
  line: Line | undefined;
  sound?: Leg;
  /** The device hung up, or didn't reconnect in time. */
  onGone: () => void;
  patience?: ReturnType<typeof setTimeout>;
}

export type ConnectedLeg = MemberLeg & { readonly sound: Leg };

export function makeLegs() {
  const legs = new Map<string, MemberLeg>();

  const end = (id: string, error?: ExchangeError) => {
    const leg = legs.get(id);
    if (!leg) return;
    legs.delete(id);
    clearTimeout(leg.patience);
    leg.sound?.close();
    leg.line?.send({ type: "ended", leg: id, ...(error && { error }) });
  };

  return {
    end,
    /**
     * Waits for the permission, if one is needed. Returns nothing when the device has hung up meanwhile, or has sent an
     * offer that can't be read.
     */
    open: async (
      line: Line,
      id: string,
      offer: string,
      permission?: Promise<unknown>,
    ): Promise<ConnectedLeg | undefined> => {
      if (legs.has(id)) return undefined;
      const leg: MemberLeg = { id, membershipId: line.membershipId, line, onGone: () => undefined };
      legs.set(id, leg);
      // The code for sound takes longest to load, and most starts see no call: it is loaded in the background.
      const loaded = import("./leg");
      await permission;
      if (legs.get(id) !== leg) return undefined;
      const sound = await loaded.then(({ openLeg }) => openLeg(offer)).catch(() => undefined);
      const isOpen = legs.get(id) === leg;
      if (!sound || !isOpen) {
        sound?.close();
        if (isOpen) end(id);
        return undefined;
      }
      leg.line?.send({ type: "answer", leg: id, answer: sound.answer });
      return Object.assign(leg, { sound });
    },
    of: ({ membershipId }: Line, id: string): MemberLeg | undefined => {
      const leg = legs.get(id);
      return leg?.membershipId === membershipId ? leg : undefined;
    },
    /** Reconnects the calls that the device still holds to its new line. */
    resume: (line: Line, ids: readonly string[]): string[] =>
      ids.filter((id) => {
        const leg = legs.get(id);
        if (leg?.membershipId !== line.membershipId) return false;
        clearTimeout(leg.patience);
        leg.line = line;
        return true;
      }),
    lose: (line: Line) => {
      for (const leg of legs.values()) {
        if (leg.line !== line) continue;
        leg.line = undefined;
        leg.patience = setTimeout(() => {
          end(leg.id);
          leg.onGone();
        }, RECONNECT_MS);
      }
    },
  };
}

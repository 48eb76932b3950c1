import { useState } from "react";
import { PATIENCE_MS } from "./create-field-saver";
import { changeOf } from "./send-edit";

type Save<Args, Result> = (args: Args) => Promise<Result>;

interface Request<Result> {
  send: () => Promise<Result>;
  settle: (outcome: Promise<Result>) => void;
}

/**
 * Sends one change at a time. Of those that wait, a later one of the same thing takes the earlier one's place, and all
 * who asked get its outcome.
 */
export function createSingleFlight<Args extends object, Result>() {
  const waiting = new Map<string, Request<Result>>();
  let isFlying = false;

  const fly = async () => {
    isFlying = true;
    // Changes that come meanwhile are reached, too.
    for (const [thing, { send, settle }] of waiting) {
      waiting.delete(thing);
      const outcome = send();
      settle(outcome);
      // Without a line the next one would neither show nor outlive the program until it is sent.
      const patience = new Promise((end) => setTimeout(end, PATIENCE_MS));
      await Promise.race([outcome, patience]).catch(() => {});
    }
    isFlying = false;
  };

  return (save: Save<Args, Result>, args: Args): Promise<Result> =>
    new Promise((resolve) => {
      const thing = changeOf(args);
      const replaced = waiting.get(thing);
      const settle = (outcome: Promise<Result>) => {
        replaced?.settle(outcome);
        resolve(outcome);
      };
      waiting.set(thing, { send: async () => save(args), settle });
      if (!isFlying) void fly();
    });
}

/** For controls that are pressed repeatedly: the last press counts. */
export function useSingleFlight<Args extends object, Result>(save: Save<Args, Result>): Save<Args, Result> {
  const [flight] = useState(createSingleFlight<Args, Result>);
  return (args) => flight(save, args);
}

import { api } from "@velto/backend/convex/_generated/api";
import { convex } from "@/lib/data/backend-client";
import { isDialingHere } from "../dialer/dialer-state";
import { keepQuestion } from "../dialer/presence";
import { thisComputer } from "../dialer/this-computer";

/**
 * A member who switches back to a company only to look something up doesn't mean to go on dialing. Their other computer
 * stays in its company, and goes on. The returned function starts it again, for a member who stays after all.
 */
export async function pauseDialer(): Promise<() => void> {
  const state = await convex.query(api.dialer.getDialerState, {});
  const isOn = state.dialerState?.enabled === true && isDialingHere(state);
  const set = (enabled: boolean) => convex.mutation(api.dialer.setDialerEnabled, { enabled, computer: thisComputer });
  if (isOn) await set(false);
  // The question was about this company's dialer.
  keepQuestion(false);
  return () => void (isOn && set(true).catch(() => undefined));
}

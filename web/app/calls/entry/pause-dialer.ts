import { api } from "@velto/backend/convex/_generated/api";
import { convex } from "@/lib/data/backend-client";
import { isDialingHere } from "../dialer/dialer-state";
import { keepQuestion } from "../dialer/presence";

/**
 * A member who switches back to a company only to look something up doesn't mean to go on dialing. Their other computer
 * stays in its company, and goes on.
 */
export async function pauseDialer(): Promise<void> {
  const state = await convex.query(api.dialer.getDialerState, {});
  if (state.dialerState?.enabled && isDialingHere(state))
    await convex.mutation(api.dialer.setDialerEnabled, { enabled: false });
  // The question was about this company's dialer.
  keepQuestion(false);
}

import { api, internal } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { vi } from "vitest";

export const NUMBER = "+16145550101";

/** A member with a number of her own, who can write to everybody. */
export async function openBackend() {
  const backend = startBackend();
  const { orgId, members, as } = await addOrganization(backend, "one", { Nora: "admin" });
  await backend.run((ctx) =>
    ctx.db.insert("telephonyNumbers", {
      orgId,
      number: NUMBER,
      assignment: { type: "personal", membershipId: members.Nora! },
      enabled: true,
      smsReady: true,
      voiceReady: true,
      numberType: "local",
    }),
  );
  const nora = as("Nora");
  const settle = () => backend.finishAllScheduledFunctions(() => vi.runAllTimers());
  const start = async (recipient: string) => {
    const id = await nora.mutation(api.sms.create, { recipients: [recipient] });
    await settle();
    return id;
  };
  const receive = (from: string, body: string) =>
    backend.mutation(internal.smsDelivery.receiveSms, { from, to: NUMBER, body, externalId: body });
  return { backend, nora, membershipId: members.Nora!, settle, start, receive };
}

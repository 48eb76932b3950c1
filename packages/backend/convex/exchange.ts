import type { ExchangeReports, ReportName } from "@velto/voice/exchange/reports";
import type { FunctionArgs, FunctionReference, FunctionReturnType } from "convex/server";
import { ConvexError } from "convex/values";
import { internal } from "./_generated/api";
import { httpAction } from "./_generated/server";
import { sameSignature } from "./lib/files/seal";

/** Each report of the exchange calls the function of the same name. */
const REPORTS: { [Name in ReportName]: FunctionReference<"mutation", "internal"> } = {
  callStarted: internal.telephony.callStarted,
  callArrived: internal.telephony.callArrived,
  participantChanged: internal.telephony.participantChanged,
  voicemailStarted: internal.telephony.voicemailStarted,
  callEnded: internal.telephony.callEnded,
  heard: internal.transcripts.heard,
  companyStarted: internal.telephony.companyStarted,
};

/** The compiler checks that the exchange and the function agree on the arguments. */
type Agrees<Name extends ReportName, Given extends FunctionReference<"mutation", "internal">> =
  ExchangeReports[Name]["ask"] extends FunctionArgs<Given>
    ? FunctionReturnType<Given> extends ExchangeReports[Name]["answer"]
      ? true
      : never
    : never;
true satisfies Agrees<"callStarted", typeof internal.telephony.callStarted>;
true satisfies Agrees<"callArrived", typeof internal.telephony.callArrived>;
true satisfies Agrees<"participantChanged", typeof internal.telephony.participantChanged>;
true satisfies Agrees<"callEnded", typeof internal.telephony.callEnded>;
true satisfies Agrees<"heard", typeof internal.transcripts.heard>;

const refuse = (status: number, error: string) => Response.json({ error }, { status });

/** Only the exchange that this machine started has the key. */
export const report = httpAction(async (ctx, request) => {
  const { EXCHANGE_KEY: key } = process.env;
  const isKnown = key && sameSignature(request.headers.get("authorization") ?? "", `Bearer ${key}`);
  if (!isKnown) return refuse(404, "Not found.");
  const url = new URL(request.url);
  const name = url.pathname.split("/").at(-1) ?? "";
  try {
    if (name === "recordingReady") {
      const { voiceCallId = "", id = "", kind, startedAt } = Object.fromEntries(url.searchParams);
      const sound = await request.blob();
      const storageId = await ctx.storage.store(new Blob([sound], { type: "audio/wav" }));
      await ctx.runMutation(internal.telephony.recordingReady, {
        voiceCallId,
        id,
        kind: kind === "voicemail" ? kind : "recording",
        storageId,
        size: sound.size,
        ...(startedAt && { startedAt: Number(startedAt) }),
      });
      return Response.json(null);
    }
    if (!Object.hasOwn(REPORTS, name)) return refuse(404, "Not found.");
    return Response.json((await ctx.runMutation(REPORTS[name as ReportName], await request.json())) ?? null);
  } catch (error) {
    const told: unknown = error instanceof ConvexError ? error.data : undefined;
    if (typeof told === "string") return refuse(400, told);
    // The exchange can repeat the report once there is room.
    if ((told as { code?: string } | undefined)?.code === "unstored") return refuse(507, "The disk is full.");
    throw error;
  }
});

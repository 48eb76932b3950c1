import { fail } from "../lib/errors";
import { isSandbox, sandboxDelay } from "./sandbox";

export interface PartnerAccess {
  address: string;
  key: string;
}

/** The environment variables of each partner begin with its name: `CREDIT` has `CREDIT_ADDRESS` and `CREDIT_KEY`. */
const SETTINGS = [
  "BORROWER_PORTAL",
  "CREDIT",
  "DOCUMENT_READER",
  "ENCOMPASS",
  "GUIDELINES",
  "LODESTAR",
  "PROPERTY_TAX",
  "RATE_SHEETS",
  "TELEPHONY",
  "TRANSCRIPTION",
  "UNDERWRITING",
  "UNIPILE",
] as const;

/** Whether a stand-in plays this partner. */
export const isPlayed = (name: (typeof SETTINGS)[number]): boolean => isSandbox() && !process.env[`${name}_ADDRESS`];

/** Whether any real partner is connected. */
export const hasPartner = (): boolean => SETTINGS.some((name) => process.env[`${name}_ADDRESS`]);

interface Choice<Partner> {
  settings: (typeof SETTINGS)[number];
  client: (access: PartnerAccess) => Partner;
  standIn: Partner;
  /** What the member reads without partner and stand-in, as in "No credit agency is connected." */
  missing: string;
}

/**
 * The real partner once its address is set, its stand-in in the sandbox, and otherwise none: invented data must never
 * reach the loan of a real borrower. `delay` is how long a job waits before it asks, in milliseconds.
 */
export function choosePartner<Partner extends object>(choice: Choice<Partner>): Partner & { delay: number } {
  const { [`${choice.settings}_ADDRESS`]: address, [`${choice.settings}_KEY`]: key = "" } = process.env;
  if (address) return { ...choice.client({ address, key }), delay: 0 };
  return isSandbox() ? { ...choice.standIn, delay: sandboxDelay() } : fail(choice.missing);
}

import { QUOTED_FEES } from "@velto/loan/fees/estimates";
import { checkReceived } from "@velto/utils/check";
import { percentOfCents } from "@velto/utils/money";
import { literals } from "convex-helpers/validators";
import { type Infer, v } from "convex/values";
import { choosePartner } from "./choosePartner";
import { taxesIn } from "./closingTaxes";
import type { AgencyLogin } from "./credit";
import { askWithLogin, playLogin } from "./logins";

/** Everything that the fees of a closing depend on. */
export const vFeeRequest = v.object({
  purpose: literals("purchase", "refinance"),
  loanAmountCents: v.number(),
  /** Only for a purchase. */
  purchasePriceAmountCents: v.optional(v.number()),
  streetAddress: v.string(),
  city: v.string(),
  state: v.string(),
  zip: v.string(),
  county: v.string(),
});
export type FeeRequest = Infer<typeof vFeeRequest>;

/** The buyer's part of each fee, without the seller's. */
export const vQuotedFees = v.array(
  v.object({ kind: literals(...QUOTED_FEES), name: v.string(), amountCents: v.number() }),
);
export type QuotedFees = Infer<typeof vQuotedFees>;

/** Quotes title fees, recording fees and transfer taxes. */
interface FeeService {
  /** Fails with a sentence for the member when the login is refused. */
  testLogin(login: AgencyLogin): Promise<void>;
  quote(login: AgencyLogin, request: FeeRequest): Promise<QuotedFees>;
}

const isAmount = (cents: number) => Number.isSafeInteger(cents) && cents >= 0;

function checkQuote(answer: unknown): QuotedFees {
  const { fees } = checkReceived(v.object({ fees: vQuotedFees }), answer);
  if (!fees.every(({ amountCents }) => isAmount(amountCents))) throw new Error("A quoted fee isn't a sum.");
  return fees;
}

/** ZIP code 99999 breaks the quote. */
const standIn: FeeService = {
  testLogin: async (login) => playLogin(login),
  async quote(login, { purpose, loanAmountCents, purchasePriceAmountCents = 0, state, county, zip }) {
    playLogin(login);
    if (zip.startsWith("99999")) throw new Error("The quoting service can't be reached.");
    const { deed = 0, mortgage = 0, recording } = taxesIn(state, county);
    const isPurchase = purpose === "purchase";
    const taxes = [
      { name: "Transfer Tax", amountCents: isPurchase ? percentOfCents(purchasePriceAmountCents, deed) : 0 },
      { name: "Mortgage Tax", amountCents: percentOfCents(loanAmountCents, mortgage) },
    ];
    return [
      {
        kind: "lendersTitleInsurance",
        name: "Lender's Title Insurance",
        amountCents: 150_00 + percentOfCents(loanAmountCents, isPurchase ? 0.2 : 0.25),
      },
      { kind: "titleSearch", name: "Title Search", amountCents: isPurchase ? 375_00 : 250_00 },
      { kind: "recording", name: "Recording Fees", amountCents: Math.round(recording * (isPurchase ? 100 : 60)) },
      ...taxes.filter(({ amountCents }) => amountCents > 0).map((tax) => ({ kind: "transferTax" as const, ...tax })),
    ];
  },
};

export const feeService = () =>
  choosePartner({
    settings: "LODESTAR",
    client: (access): FeeService => ({
      async testLogin(login) {
        await askWithLogin(access, "/logins", { login });
      },
      quote: async (login, request) => checkQuote(await askWithLogin(access, "/quotes", { login, ...request })),
    }),
    standIn,
    missing: "No connection to LodeStar is set up.",
  });

import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import type { NewRow } from "../rows";
import { cents, usd } from "./facts";

/** What a buyer has paid or been given before the closing and the application lists with the assets. */
const ASSETS = {
  EarnestMoney: "EarnestMoneyCashDepositTowardPurchase",
  EmployerAssistedHousing: "EmployerAssistance",
  Gift: "GiftOfCash",
  GiftOfEquity: "GiftOfPropertyEquity",
  Grant: "Grant",
  RelocationFunds: "RelocationMoney",
} as const;

/** Adjustments in the borrower's favor. The others are owed to the seller or third parties. */
const IN_FAVOR = [
  "Other",
  "RebateCredit",
  "RentFromSubjectProperty",
  "SweatEquity",
  "TenantSecurityDeposit",
  "TradeEquity",
];
/** Each has a field of its own. */
const GIVERS = ["LenderCredit", "SellerCredit"];
/** Of the purchase credits, this one pays for the lower rate of the first years alone. */
const NOT_FOR_CLOSING = "BuydownFund";

type Credits = Pick<Mismo34Loan, "adjustmentItems" | "purchaseCredits" | "assets" | "loanSetup">;

/** The sum of each type. Some systems list a credit both with the purchase and with the closing: it is paid once. */
function sumsOf({ adjustmentItems, purchaseCredits }: Credits): Map<string, number> {
  const sums = new Map<string, number>();
  for (const list of [adjustmentItems, purchaseCredits]) {
    for (const type of new Set(list.map((item) => item.type ?? "Other"))) {
      const own = list.filter((item) => (item.type ?? "Other") === type);
      const total = own.reduce((sum, { amount = 0 }) => sum + Math.abs(amount), 0);
      sums.set(type, Math.max(sums.get(type) ?? 0, total));
    }
  }
  return sums;
}

/** What isn't yet among the assets, where some systems have it as well. */
export function creditAssets(file: Credits) {
  return [...sumsOf(file)].flatMap(([type, amount]) => {
    const assetType = Object.hasOwn(ASSETS, type) ? ASSETS[type as keyof typeof ASSETS] : undefined;
    if (!assetType || amount <= 0 || file.assets.some((asset) => asset.type === assetType)) return [];
    return [{ holderName: "", type: assetType, amount: usd(amount), isVerified: false }];
  }) satisfies Partial<NewRow<"loanAssets">>[];
}

/** What other systems take off the cash that is still due, and this one counts among the funds. */
export const paidBefore = (file: Credits): number =>
  [...sumsOf(file)].reduce((sum, [type, amount]) => sum + (Object.hasOwn(ASSETS, type) ? amount : 0), 0);

/** What lowers the cash to close, by who gives it. */
export function creditsOf(file: Credits) {
  const sums = sumsOf(file);
  const isPurchaseCredit = new Set(file.purchaseCredits.map(({ type = "Other" }) => type));
  const others = [...sums].filter(
    ([type]) =>
      !Object.hasOwn(ASSETS, type) &&
      !GIVERS.includes(type) &&
      type !== NOT_FOR_CLOSING &&
      (IN_FAVOR.includes(type) || isPurchaseCredit.has(type)),
  );
  const seller = Math.max(sums.get("SellerCredit") ?? 0, file.loanSetup.urla?.totalSellerCreditsAmount ?? 0);
  return {
    lenderCreditAmountCents: cents(sums.get("LenderCredit")) || undefined,
    sellerCreditAmountCents: cents(seller) || undefined,
    otherCreditsAmountCents: cents(others.reduce((sum, [, amount]) => sum + amount, 0)) || undefined,
  };
}

/** Adjustments that nothing here knows, with their amounts. */
export function unknownAdjustments(file: Credits): [type: string, amount: number][] {
  const known = [...Object.keys(ASSETS), ...IN_FAVOR, ...GIVERS];
  const paidBeside = file.purchaseCredits.map(({ type }) => type);
  return [...sumsOf(file)].filter(
    ([type, amount]) =>
      amount > 0 && (type === NOT_FOR_CLOSING || !(known.includes(type) || paidBeside.includes(type))),
  );
}

import { dollarText } from "@velto/utils/money";
import type { OriginationFee } from "./fee-writes";

export const feeName = ({ name }: Pick<OriginationFee, "name">): string => name || "Origination Fee";

export const feeAmount = ({ amount: { type, value } }: Pick<OriginationFee, "amount">): string =>
  type === "flat" ? dollarText(value) : `${value}% of Loan Amount`;

import type { OriginationFee } from "./fee-writes";

export const feeName = ({ name }: Pick<OriginationFee, "name">): string => name || "Origination Fee";

const dollars = new Intl.NumberFormat("en-US", { style: "currency", currency: "USD" });

export const feeAmount = ({ amount: { type, value } }: Pick<OriginationFee, "amount">): string =>
  type === "flat" ? dollars.format(value) : `${value}% of Loan Amount`;

import { roundToCent } from "./qualifying/amounts";

const dollars = new Intl.NumberFormat("en-US", { style: "currency", currency: "USD" });
const decimal = new Intl.NumberFormat("en-US", { maximumFractionDigits: 2 });
const share = new Intl.NumberFormat("en-US", { style: "percent", maximumFractionDigits: 2 });

export const money = (amount: number): string => dollars.format(roundToCent(amount));
export const number = (value: number): string => decimal.format(value);
export const percent = (fraction: number): string => share.format(fraction);

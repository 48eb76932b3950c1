import { LOCALE } from "@velto/utils/locale";
import { dollarText, roundToCent } from "@velto/utils/money";

const decimal = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 2 });
const share = new Intl.NumberFormat(LOCALE, { style: "percent", maximumFractionDigits: 2 });

export const money = (amount: number): string => dollarText(roundToCent(amount));
export const number = (value: number): string => decimal.format(value);
export const percent = (fraction: number): string => share.format(fraction);

import type { Mask } from "./masked-input";

export interface AmountMaskOptions {
  prefix?: string;
  suffix?: string;
  isGrouped?: boolean;
  /** The most decimals that can be typed. */
  decimals?: number;
  /** Whether all decimals are shown once the member has left the input. */
  isFixed?: boolean;
  allowNegative?: boolean;
}

/** A mask for amounts, stored as plain numeric text. Other characters can't be typed. */
export function amountMask({
  prefix = "",
  suffix = "",
  isGrouped = false,
  decimals = Infinity,
  isFixed = false,
  allowNegative = false,
}: AmountMaskOptions): Mask {
  const write = (plain: string): string => {
    const [, sign = "", whole = "", rest = ""] = /^(-?)(\d*)(.*)$/.exec(plain)!;
    const digits = isGrouped ? whole.replaceAll(/\B(?=(\d{3})+$)/g, ",") : whole;
    return plain && `${sign}${prefix}${digits}${rest}${suffix}`;
  };
  return {
    accepts: /[\d.-]/,
    read: (text) => {
      const plain = text.replaceAll(/[^\d.-]/g, "").replace(/^(-?)0+(?=\d)/, "$1");
      const [, sign, , rest = ""] = /^(-?)(\d*)(\.\d*)?$/.exec(plain) ?? [];
      return sign === undefined || (sign && !allowNegative) || rest.length - 1 > decimals ? undefined : plain;
    },
    write,
    tidy: (plain) => {
      if (!/\d/.test(plain)) return "";
      const value = plain.replace(/^(-?)\./, "$10.");
      return value.includes(".") ? value.replace(/\.?0*$/, "") : value;
    },
    show: (plain) => {
      if (!isFixed || plain === "") return write(plain);
      const [whole, rest = ""] = plain.split(".");
      return write(`${whole}.${rest.padEnd(decimals, "0")}`);
    },
  };
}

import { wholeDollarText } from "@velto/utils/money";

export const wholeDollarsOrDash = (amount: number | undefined): string =>
  amount === undefined ? "—" : wholeDollarText(amount);

export const DollarsCell = ({ amount }: { amount: number | undefined }) => (
  <span className="font-mono tabular-nums">{wholeDollarsOrDash(amount)}</span>
);

import { wholeDollarText } from "@velto/utils/money";
import { Figure } from "@/components/figure";

export const wholeDollarsOrDash = (amount: number | undefined): string =>
  amount === undefined ? "—" : wholeDollarText(amount);

export const DollarsCell = ({ amount }: { amount: number | undefined }) => (
  <Figure>{wholeDollarsOrDash(amount)}</Figure>
);

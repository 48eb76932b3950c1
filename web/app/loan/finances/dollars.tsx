const dollars = new Intl.NumberFormat("en-US", { style: "currency", currency: "USD", maximumFractionDigits: 0 });

export const wholeDollarsOrDash = (amount: number | undefined): string =>
  amount === undefined ? "—" : dollars.format(amount);

export const DollarsCell = ({ amount }: { amount: number | undefined }) => (
  <span className="font-mono tabular-nums">{wholeDollarsOrDash(amount)}</span>
);

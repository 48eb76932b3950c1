import { Input } from "@velto/ui/components/input";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { pastedNumbers } from "@velto/ui/lib/pasted-numbers";
import { SELECT_ON_ENTRY } from "@velto/ui/lib/select-on-entry";
import { dollarsToCents } from "@velto/utils/money";
import { NumericFormat } from "react-number-format";
import { DatePicker } from "@/components/inputs/date-picker";
import { LocalInput } from "@/components/inputs/local-input";
import type { EscrowView } from "./escrow-caches";
import { type EscrowUpdate, useEscrowInput } from "./use-save-escrow";

interface EscrowInputProps<Value> {
  view: EscrowView;
  /** What is stored. */
  value: Value;
  /** How a new value is stored. */
  updateOf: (value: Value) => EscrowUpdate;
}

const centsOf = (text: string): number | null => (text === "" ? null : dollarsToCents(Number(text)));

function isAmount(text: string): boolean {
  try {
    centsOf(text);
    return true;
  } catch {
    return false;
  }
}

const textOf = (cents: number | null) => (cents === null ? "" : String(cents / 100));

/** Dollars to the cent. What is no amount can't be typed. */
export function EscrowAmountInput({
  label,
  view,
  value,
  updateOf,
}: EscrowInputProps<number | null> & { label: string }) {
  // Kept as text: a point at its end is no part of the amount, and must not vanish while somebody types on.
  const [text, change] = useEscrowInput(view, textOf(value), (typed) => updateOf(centsOf(typed)));
  return (
    <NumericFormat
      customInput={Input}
      aria-label={label}
      inputMode="decimal"
      className="w-36 [&_input]:text-end [&_input]:font-mono [&_input]:tabular-nums"
      prefix="$"
      thousandSeparator=","
      decimalScale={2}
      fixedDecimalScale
      allowNegative={false}
      value={text}
      valueIsNumericString
      isAllowed={(next) => isAmount(next.value)}
      onValueChange={(next, { source }) => {
        if (source === "event") change(next.value);
      }}
      {...pastedNumbers({ min: 0 })}
      {...SELECT_ON_ENTRY}
    />
  );
}

const LONGEST_PROVIDER = 200;

export function EscrowProviderInput({ view, value, updateOf }: EscrowInputProps<string>) {
  const [text, change] = useEscrowInput(view, value, updateOf);
  return (
    // The blank after a word isn't stored, and must not vanish while somebody types on.
    <LocalInput
      aria-label="Insurance Provider"
      placeholder="Provider Name"
      maxLength={LONGEST_PROVIDER}
      initialValue={text}
      onValueChange={change}
    />
  );
}

const frequencies = [
  { label: "Annual", value: "annual" },
  { label: "Semiannual (2 installments)", value: "semiannual" },
  { label: "Quarterly (4 installments)", value: "quarterly" },
  { label: "Custom Schedule", value: "custom" },
] as const;

export function EscrowFrequencyInput({ view, value, updateOf }: EscrowInputProps<string | null>) {
  const [chosen, change] = useEscrowInput(view, value, updateOf);
  return (
    <Select<string> items={frequencies} value={chosen} onValueChange={(next) => next && change(next)}>
      <SelectTrigger aria-label="Tax Payment Frequency" className="w-60">
        <SelectValue placeholder="Select Frequency" />
      </SelectTrigger>
      <SelectPopup>
        {frequencies.map((frequency) => (
          <SelectItem key={frequency.value} value={frequency.value}>
            {frequency.label}
          </SelectItem>
        ))}
      </SelectPopup>
    </Select>
  );
}

export function EscrowDateInput({ label, view, value, updateOf }: EscrowInputProps<string> & { label: string }) {
  const [date, change] = useEscrowInput(view, value, updateOf);
  return (
    <div className="w-40">
      <DatePicker label={label} isLive value={date} onValueChange={change} />
    </div>
  );
}

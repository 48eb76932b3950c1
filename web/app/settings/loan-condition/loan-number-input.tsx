import { pastedNumbers } from "@velto/ui/lib/pasted-numbers";
import { SELECT_ON_ENTRY } from "@velto/ui/lib/select-on-entry";
import { NumberFormatBase, type NumberFormatValues, NumericFormat, type SourceInfo } from "react-number-format";
import { FormatterInput } from "@/components/inputs/formatter-input";

interface LoanNumberInputProps {
  id?: string;
  "aria-label": string;
  placeholder?: string;
  disabled?: boolean;
  /** Numeric text; in a list the numbers are separated by semicolons. */
  value: string;
  onValueChange: (value: string) => void;
  /** "dollars", "points", "percent", "score" or none. */
  unit?: string;
  multiple?: boolean;
  allowNegative?: boolean;
}

const grouped = (piece: string) => {
  const [whole = "", ...cents] = piece.split(".");
  const digits = whole.replaceAll(/\B(?=(?:\d{3})+(?!\d))/g, ",");
  return piece === "" ? "" : [`$${digits}`, ...cents].join(".");
};
const formatList = (text: string) => text.split(";").map(grouped).join("; ");
const plainList = (text: string) => text.replaceAll(/[^\d.;-]/g, "");

/** A number, or several, as prices are written. */
export function LoanNumberInput({
  value,
  onValueChange,
  unit,
  multiple = false,
  allowNegative = true,
  ...props
}: LoanNumberInputProps) {
  const shared = {
    ...props,
    value,
    customInput: FormatterInput,
    onValueChange: (next: NumberFormatValues, { source }: SourceInfo) => {
      if (source === "event") onValueChange(next.value);
    },
  };
  if (multiple)
    return (
      <NumberFormatBase
        {...shared}
        format={formatList}
        removeFormatting={plainList}
        isValidInputCharacter={(character) => /[\d.;-]/.test(character)}
        getCaretBoundary={(text) => Array.from({ length: text.length + 1 }, () => true)}
      />
    );
  // Whole dollars show no cents, but typed ones stay: "500.00" must not become 50,000. A stored 0.0625 isn't rounded.
  const decimals = unit === "dollars" ? 2 : unit === "points" || unit === "percent" ? 3 : undefined;
  return (
    <NumericFormat
      {...shared}
      {...pastedNumbers({ isPercentage: unit === "percent", min: allowNegative ? undefined : 0 })}
      {...SELECT_ON_ENTRY}
      valueIsNumericString
      inputMode="decimal"
      allowNegative={allowNegative}
      prefix={unit === "dollars" ? "$" : undefined}
      suffix={unit === "percent" ? "%" : undefined}
      thousandSeparator={(unit === "dollars" || unit === "percent") && ","}
      decimalScale={decimals && Math.max(decimals, value.split(".")[1]?.length ?? 0)}
      fixedDecimalScale={unit === "points"}
    />
  );
}

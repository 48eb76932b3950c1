import { LOAN_LIMIT_COUNTIES, resolveLoanLimitCounty } from "@velto/compliance/loan-limits/counties";
import { type StateCode, states } from "@velto/definitions/us-states";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { SelectButton } from "@velto/ui/components/select";
import { title } from "@velto/utils/title";
import { useEffect, useRef } from "react";
import { OptionPicker } from "@/components/inputs/option-picker";
import { useLocation } from "@/lib/navigation/router-context";

/** Links lead to the field by it. */
const FIELD_ID = "property-county";

const countyOptions = LOAN_LIMIT_COUNTIES.map(({ fips, name, state }) => ({
  value: fips,
  name,
  state,
  label: `${title(name.toLowerCase())}, ${state}`,
})).sort((one, other) => one.label.localeCompare(other.label));

interface CountyComboboxProps {
  county: string | undefined;
  /** Two letters; without it the counties of all states are offered. */
  state: string;
  onValueChange: (place: { county: string; state: StateCode }) => void;
}

/** A county as the loan limits know it. */
export function CountyCombobox({ county, state, onValueChange }: CountyComboboxProps) {
  const field = useRef<HTMLDivElement>(null);
  const isAskedFor = useLocation().hash === FIELD_ID;
  useEffect(() => {
    if (isAskedFor) field.current?.querySelector("button")?.focus();
  }, [isAskedFor]);
  const code = state.trim().toUpperCase();
  const chosen = resolveLoanLimitCounty({ state, county });
  const options = code ? countyOptions.filter((option) => option.state === code) : countyOptions;
  return (
    <Field ref={field} className="w-full">
      <FieldLabel>County</FieldLabel>
      <OptionPicker
        label="County"
        placeholder="Search counties…"
        noneFound="No counties found."
        options={options}
        value={chosen?.fips}
        onValueChange={(_fips, { name, state: place }) => {
          // A territory has no entry among the states.
          const known = states.find((each) => each === place.toLowerCase());
          if (known) onValueChange({ county: name, state: known });
        }}
        trigger={<SelectButton id={FIELD_ID} />}
      >
        {options.find(({ value }) => value === chosen?.fips)?.label ?? (
          <span className="text-muted-foreground">Select County</span>
        )}
      </OptionPicker>
    </Field>
  );
}

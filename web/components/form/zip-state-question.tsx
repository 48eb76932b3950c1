import { type StateCode, stateNames } from "@velto/definitions/us-states";
import { stateOfZip } from "@velto/definitions/zip-states";
import { Button } from "@velto/ui/components/button";
import { zipCode5 } from "@velto/utils/zip-code";

interface ZipStateQuestionProps {
  zip: string | undefined;
  state: string | undefined;
  onChange: (state: StateCode) => void;
}

/**
 * Shown below an address whose ZIP code belongs to another state. That is nearly always a slip, but some ZIP codes
 * cross a border.
 */
export function ZipStateQuestion({ zip = "", state, onChange }: ZipStateQuestionProps) {
  const other = stateOfZip(zip);
  if (!state || !other || other === state.toLowerCase()) return null;
  return (
    <p role="status" className="text-xs text-muted-foreground">
      {zipCode5(zip)} is in {stateNames[other]}.{" "}
      <Button variant="link" size="xs" className="h-auto px-0" onClick={() => onChange(other)}>
        Change the state?
      </Button>
    </p>
  );
}

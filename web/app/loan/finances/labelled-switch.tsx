import { Label } from "@velto/ui/components/label";
import { Switch, SwitchField } from "@velto/ui/components/switch";
import { useId } from "react";

interface LabelledSwitchProps {
  label: string;
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}

export function LabelledSwitch({ label, ...props }: LabelledSwitchProps) {
  const id = useId();
  return (
    <SwitchField>
      <Label htmlFor={id}>{label}</Label>
      <Switch id={id} {...props} />
    </SwitchField>
  );
}

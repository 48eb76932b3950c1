import { Description, Label } from "@velto/ui/components/fieldset";
import { SwitchField as SwitchFieldRoot, Switch } from "@velto/ui/components/switch";
import type { ReactNode } from "react";
import { useFieldBinding } from "./binding";

export type SwitchFieldProps = { label: ReactNode; description?: ReactNode };

export function SwitchField({ label, description }: SwitchFieldProps) {
  const { value, change, root } = useFieldBinding<boolean>();
  return (
    <SwitchFieldRoot {...root}>
      <Label>{label}</Label>
      {description && <Description>{description}</Description>}
      <Switch checked={value} onCheckedChange={(checked) => change(checked)} />
    </SwitchFieldRoot>
  );
}

import { api } from "@velto/backend/convex/_generated/api";
import { Label } from "@velto/ui/components/label";
import { Switch, SwitchField } from "@velto/ui/components/switch";
import { useSave } from "@/lib/data/use-save";
import { showForNewLeads } from "../data/show-sequence-change";

/** While it is on, each new lead of a source enters the sequence by itself. */
export function NewLeadsSwitch({ sequenceId, isOn }: { sequenceId: string; isOn: boolean }) {
  const save = useSave(api.outboundSequences.setForNewLeads, {
    title: "Couldn't Save Sequence",
    advice: "Try again.",
    shown: () => ({ isForNewLeads: isOn }),
    show: showForNewLeads,
  });
  return (
    <SwitchField className="gap-x-2">
      <Label>Enroll New Leads</Label>
      <Switch
        aria-label="Enroll New Leads"
        checked={isOn}
        onCheckedChange={(isForNewLeads) => void save({ sequenceId, isForNewLeads })}
      />
    </SwitchField>
  );
}

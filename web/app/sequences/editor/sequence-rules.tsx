import { api } from "@velto/backend/convex/_generated/api";
import { DialogBody } from "@velto/ui/components/dialog";
import { Label } from "@velto/ui/components/label";
import { Switch, SwitchField } from "@velto/ui/components/switch";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { StopRulesFields } from "@/app/settings/entry/stop-rules-fields";
import { useQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { showStopRules } from "../data/show-sequence-change";

/** Opens the rules that end this sequence's outreach. */
export const openSequenceRules = (sequenceId: string) =>
  globalDialog.openWithPayload({
    title: "Rules of Engagement",
    size: "md",
    content: <SequenceRules sequenceId={sequenceId} />,
  });

function SequenceRules({ sequenceId }: { sequenceId: string }) {
  const sequence = useQuery(api.outboundSequences.get, { sequenceId });
  const inherited = useQuery(api.engagementRules.getMine, {});
  const save = useSave(api.outboundSequences.setStopRules, {
    title: "Couldn't Save Engagement Rules",
    advice: "Try changing the setting again.",
    shown: () => sequence,
    show: showStopRules,
  });
  if (!sequence || !inherited) return <DialogBody aria-busy />;
  const { stopRules } = sequence;
  return (
    // Each change is saved when it is made.
    <DialogBody data-keeps-itself className="flex flex-col gap-5">
      <SwitchField className="justify-between">
        <Label>Follow your organization's rules</Label>
        <Switch
          aria-label="Follow your organization's rules"
          checked={!stopRules}
          onCheckedChange={(follows) => void save({ sequenceId, stopRules: follows ? null : inherited })}
        />
      </SwitchField>
      {stopRules && (
        <StopRulesFields
          rules={stopRules}
          change={(update) => void save({ sequenceId, stopRules: { ...stopRules, ...update } })}
        />
      )}
    </DialogBody>
  );
}

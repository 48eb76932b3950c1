import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { Switch } from "@velto/ui/components/switch";
import { ChangedBy } from "@/components/settings/changeable";
import { SettingsField } from "@/components/settings/settings-fields";
import { useRights } from "@/lib/rights/use-rights";
import { AgentCard } from "./agent-card";
import { type AutomationSettings, useAutomationSettings, useUpdateAutomationSettings } from "./automation-settings";

const CHANGE_AGAIN = "Try changing the setting again.";

/** What each of the three agents does by itself. An agent that does nothing is shown at rest. */
export function SettingsAiPageClient() {
  const settings = useAutomationSettings();
  return (
    <>
      <ChangedBy who="maySetAutomation" />
      <Tavro settings={settings} />
      <Mirel settings={settings} />
      <Wenna settings={settings} />
    </>
  );
}

interface CardProps {
  settings: AutomationSettings;
}

function Tavro({ settings: { realtimeTranscriptionEnabled, postCallTranscriptionEnabled } }: CardProps) {
  const { maySetAutomation } = useRights();
  const { updateAutomationSettings: activate } = useUpdateAutomationSettings(
    "Couldn't Activate Tavro",
    "Try activating Tavro again.",
  );
  const { updateAutomationSettings: update } = useUpdateAutomationSettings("Couldn't Save Transcription", CHANGE_AGAIN);
  return (
    <AgentCard
      name="Tavro"
      seed="Tavro"
      description="Transcribe calls in realtime and after they end for context and insights."
      isActivated={realtimeTranscriptionEnabled || postCallTranscriptionEnabled}
      onActivate={() => activate({ postCallTranscriptionEnabled: true, realtimeTranscriptionEnabled: true })}
    >
      <SettingsField
        label="Realtime"
        description="Transcribe call audio in realtime for sales coaching, loan suggestions, and lead updates."
      >
        <Switch
          id="realtime-transcription-enabled"
          disabled={!maySetAutomation}
          checked={realtimeTranscriptionEnabled}
          onCheckedChange={(isOn) => update({ realtimeTranscriptionEnabled: isOn })}
        />
      </SettingsField>
      <SettingsField label="Post-Call" description="Transcribe completed calls for summaries and future reference.">
        <Switch
          id="post-call-transcription-enabled"
          disabled={!maySetAutomation}
          checked={postCallTranscriptionEnabled}
          onCheckedChange={(isOn) => update({ postCallTranscriptionEnabled: isOn })}
        />
      </SettingsField>
    </AgentCard>
  );
}

const triggers = [
  {
    value: "qualifying_credit",
    label: "Qualifying Credit",
    description:
      "Pull property taxes when credit is pulled with a qualifying score above 580 and the subject property has a valid address.",
  },
  {
    value: "valid_address",
    label: "Valid Address",
    description: "Pull property taxes when the subject property has a valid address.",
  },
] as const;

function Mirel({ settings: { propertyTaxEnabled, propertyTaxTrigger } }: CardProps) {
  const { maySetAutomation } = useRights();
  const { updateAutomationSettings: activate } = useUpdateAutomationSettings(
    "Couldn't Activate Mirel",
    "Try activating Mirel again.",
  );
  const { updateAutomationSettings: update } = useUpdateAutomationSettings("Couldn't Save Automation", CHANGE_AGAIN);
  return (
    <AgentCard
      anchor="automation"
      name="Mirel"
      seed="mirel"
      description="Gather loan information automatically, starting with property taxes."
      isActivated={propertyTaxEnabled}
      onActivate={() => activate({ propertyTaxEnabled: true })}
    >
      <SettingsField
        label="Property Tax"
        description="Automatically pull up-to-date property tax information for the subject property."
      >
        <Switch
          id="property-tax-enabled"
          disabled={!maySetAutomation}
          checked={propertyTaxEnabled}
          onCheckedChange={(isOn) => update({ propertyTaxEnabled: isOn })}
        />
      </SettingsField>
      <SettingsField
        label="Trigger On…"
        description={triggers.find(({ value }) => value === propertyTaxTrigger)?.description}
      >
        <Select
          id="property-tax-trigger"
          items={triggers}
          disabled={!maySetAutomation}
          value={propertyTaxTrigger}
          onValueChange={(trigger) => trigger && update({ propertyTaxTrigger: trigger })}
        >
          <SelectTrigger className="w-44">
            <SelectValue />
          </SelectTrigger>
          <SelectPopup>
            {triggers.map(({ value, label }) => (
              <SelectItem key={value} value={value}>
                {label}
              </SelectItem>
            ))}
          </SelectPopup>
        </Select>
      </SettingsField>
    </AgentCard>
  );
}

function Wenna({ settings: { sequenceReplyHandlingEnabled } }: CardProps) {
  const { maySetAutomation } = useRights();
  const { updateAutomationSettings: activate } = useUpdateAutomationSettings(
    "Couldn't Activate Wenna",
    "Try activating Wenna again.",
  );
  const { updateAutomationSettings: update } = useUpdateAutomationSettings(
    "Couldn't Save Sequence Replies",
    CHANGE_AGAIN,
  );
  return (
    <AgentCard
      name="Wenna"
      seed="Wenna"
      description="Follow up when leads reply to sequence messages, get them on the phone, and transfer them inbound to your team."
      isActivated={sequenceReplyHandlingEnabled}
      onActivate={() => activate({ sequenceReplyHandlingEnabled: true })}
    >
      <SettingsField label="Sequence Replies">
        <Switch
          id="sequence-reply-handling-enabled"
          disabled={!maySetAutomation}
          checked={sequenceReplyHandlingEnabled}
          onCheckedChange={(isOn) => update({ sequenceReplyHandlingEnabled: isOn })}
        />
      </SettingsField>
    </AgentCard>
  );
}

import { api } from "@velto/backend/convex/_generated/api";
import { Switch } from "@velto/ui/components/switch";
import { useEffect, useRef } from "react";
import { ChangedBy } from "@/components/settings/changeable";
import { useFastQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";
import { AgentCards } from "./agent-cards";
import { useCreateAgentOptions, useUpdateAgentOptions } from "./agent-writes";
import { Providers } from "./providers";

/** What the agent may do for the company, and which models it may use. Each change is saved at once. */
export function SettingsAgentPageClient() {
  const options = useFastQuery(api.agentOptions.getMine, {});
  const { maySetAgent } = useRights();
  const update = useUpdateAgentOptions();
  useFirstOptions(options === null);
  if (!options) return <p className="text-muted-foreground">Creating defaults…</p>;
  return (
    <>
      <ChangedBy who="maySetAgent" />
      <AgentCards
        control={({ field, name }) => (
          <Switch
            aria-label={name}
            disabled={!maySetAgent}
            checked={options[field]}
            onCheckedChange={(isOn) => update({ [field]: isOn })}
          />
        )}
        providers={<Providers options={options} mayChange={maySetAgent} onChange={update} />}
      />
    </>
  );
}

/** Creates the options once per visit: after a refusal another attempt would be refused, too. */
function useFirstOptions(isMissing: boolean): void {
  const create = useCreateAgentOptions();
  const isTried = useRef(false);
  useEffect(() => {
    if (!isMissing || isTried.current) return;
    isTried.current = true;
    create().catch((error: unknown) => console.error("The agent's first options weren't stored:", error));
  });
}

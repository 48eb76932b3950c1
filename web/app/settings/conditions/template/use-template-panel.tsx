import { api } from "@velto/backend/convex/_generated/api";
import { prebuiltConditions, type PrebuiltConditionCode } from "@velto/conditions/templates";
import { Button } from "@velto/ui/components/button";
import { Refusal } from "@velto/ui/components/refusal";
import { Panel } from "@xyflow/react";
import { useIsMounted } from "@velto/ui/hooks/use-is-mounted";
import { useState } from "react";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { useSave } from "@/lib/data/use-save";
import { useRouter } from "@/lib/navigation/router-context";
import { optimisticallyCopyTemplate } from "../template-writes";

/** Copies the library template that is shown, and opens the copy. */
export function UseTemplatePanel({ templateCode }: { templateCode: PrebuiltConditionCode }) {
  const { push } = useRouter();
  const [isCopying, setCopying] = useState(false);
  const [error, setError] = useFailureLine(`Couldn't Add ${prebuiltConditions[templateCode].name}`);
  const isMounted = useIsMounted();
  const copyTemplate = useSave(api.conditionTemplates.use, {
    show: optimisticallyCopyTemplate,
    onFailure: (reason) => {
      setError(["Could not add the template. Try again.", reason].join(" ").trim());
      setCopying(false);
    },
    advice: "",
  });
  const copy = async () => {
    setCopying(true);
    setError(null);
    const result = await copyTemplate({ template: templateCode });
    if (result !== undefined && isMounted.current)
      push(`/settings/conditions?justAddedTemplateCode=${encodeURIComponent(templateCode)}`);
  };
  return (
    <Panel position="bottom-right" className="flex flex-col items-end gap-2">
      <Refusal className="rounded-md bg-background px-2 py-1">{error}</Refusal>
      <Button loading={isCopying} onClick={() => void copy()}>
        {isCopying ? "Adding Template…" : "Use This Template"}
      </Button>
    </Panel>
  );
}

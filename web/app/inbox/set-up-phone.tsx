import { api } from "@velto/backend/convex/_generated/api";
import { HoverLink } from "@/components/inputs/hover-link";
import { useQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";

/** For members without a number to text from: the company may have no phones yet, or none for them. */
export function SetUpPhone() {
  const config = useQuery(api.telephonyConfigs.get, {});
  const { mayAdminister } = useRights();
  if (config === undefined) return null;
  const hasPhones = config?.workflowId !== undefined;
  if (hasPhones && !mayAdminister) return "· Ask an administrator";
  return (
    <HoverLink
      href={hasPhones ? "/settings/phone-numbers" : "/onboard-phone-system"}
      className="whitespace-nowrap text-foreground underline underline-offset-2"
    >
      Set Up Phone
    </HoverLink>
  );
}

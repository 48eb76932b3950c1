import { DialogBody } from "@velto/ui/components/dialog";
import { Text } from "@velto/ui/components/text";
import type { ReactNode } from "react";
import { useRights } from "@/lib/rights/use-rights";

/** Members who can't connect services read who can, instead of typing a login in vain. */
export function ManagersOnly({ service, children }: { service: string; children: ReactNode }) {
  const { mayConnectServices } = useRights();
  if (mayConnectServices) return children;
  return (
    <DialogBody>
      <Text>An administrator or manager can configure {service} for your organization.</Text>
    </DialogBody>
  );
}

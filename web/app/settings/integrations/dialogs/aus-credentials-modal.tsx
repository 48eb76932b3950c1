import { DialogBody } from "@velto/ui/components/dialog";
import { Text } from "@velto/ui/components/text";
import type { LpaSetupOptions, OrgConnection } from "../connection-writes";
import type { ConnectionDefinition } from "../definitions";
import { FannieCredentialsModal } from "./login-modals";
import { LpaCredentialsModal } from "./lpa-credentials-modal";

export interface AusCredentialsModalProps {
  connection: OrgConnection | undefined;
  integration: ConnectionDefinition;
  lpaSetup?: LpaSetupOptions;
}

/** The dialog for either underwriting agency's login. */
export function AusCredentialsModal({ connection, integration, lpaSetup }: AusCredentialsModalProps) {
  if (integration.kind !== "freddie-mac")
    return <FannieCredentialsModal connection={connection} integration={integration} />;
  if (lpaSetup) return <LpaCredentialsModal connection={connection} setup={lpaSetup} />;
  return (
    <DialogBody>
      <Text>Reopen Freddie Mac settings to load the configuration.</Text>
    </DialogBody>
  );
}

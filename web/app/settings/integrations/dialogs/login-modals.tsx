import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { useAction } from "convex/react";
import { z } from "zod";
import { useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { useFailureLine } from "@/lib/data/use-failure-line";
import {
  credentialsFailure,
  encryptConnectionSecret,
  type OrgConnection,
  useSaveOrgConnection,
} from "../connection-writes";
import type { CatalogDefinition, ConnectionDefinition } from "../definitions";
import { FOREIGN_LOGIN, LoginForm } from "./login-form";

interface LoginModalProps {
  title: string;
  connection: OrgConnection | undefined;
  /** The stored user name. */
  username: string;
  /** The label of the second field. */
  secretLabel: string;
  missingSecret: string;
  /** Tests and stores the typed login. */
  save: (login: { username: string; password: string }) => Promise<void>;
}

/** A dialog for a user name and a secret. The secret has to be typed again each time. */
function LoginModal({ title, connection, username, secretLabel, missingSecret, save }: LoginModalProps) {
  const closeDialog = useCloseDialog();
  const [error, setError] = useFailureLine(`Couldn't Connect ${title}`);
  const form = useAppForm({
    defaultValues: { username, password: "" },
    validators: {
      onDynamic: z.object({
        username: z.string().min(1, "Enter your username."),
        password: z.string().min(1, missingSecret),
      }),
    },
    onSubmit: async ({ value }) => {
      setError(null);
      try {
        await save(value);
      } catch (failure) {
        setError(credentialsFailure(failure, title));
        return;
      }
      toastManager.add({ type: "success", title: `${title} Connected` });
      closeDialog();
    },
  });
  return (
    <LoginForm
      form={form}
      error={error}
      footer={
        <form.AppForm>
          <form.SubscribeButton label={connection ? "Save Connection" : `Connect ${title}`} />
        </form.AppForm>
      }
    >
      <form.AppField name="username">
        {(field) => <field.TextField label="Username" autoComplete="username" autoFocus {...FOREIGN_LOGIN} />}
      </form.AppField>
      <form.AppField name="password">
        {(field) => (
          <field.TextField label={secretLabel} type="password" autoComplete="current-password" {...FOREIGN_LOGIN} />
        )}
      </form.AppField>
    </LoginForm>
  );
}

interface FannieCredentialsModalProps {
  connection: OrgConnection | undefined;
  integration: ConnectionDefinition;
}

export function FannieCredentialsModal({ connection, integration }: FannieCredentialsModalProps) {
  const connect = useAction(api.fannieMaeNode.connect);
  const config =
    connection?.config.kind === "fannie-mae" && "username" in connection.config ? connection.config : undefined;
  const institutionId = config && "institutionId" in config ? config.institutionId : undefined;
  return (
    <LoginModal
      title={integration.title}
      connection={connection}
      username={config?.username ?? ""}
      secretLabel="Password"
      missingSecret="Enter your password."
      save={async (login) => {
        await connect({ connectionId: connection?._id, ...login, institutionId: institutionId || undefined });
      }}
    />
  );
}

interface CatalogCredentialsModalProps {
  connection: OrgConnection | undefined;
  integration: CatalogDefinition;
}

/** The web service encrypts the secret before it is stored. */
export function CatalogCredentialsModal({ connection, integration }: CatalogCredentialsModalProps) {
  const test = useAction(api.connectionSecrets.testLodestar);
  const save = useSaveOrgConnection(connection);
  const stored = connection?.config.category === "feesAndTaxes" ? connection.config : undefined;
  return (
    <LoginModal
      title={integration.title}
      connection={connection}
      username={stored?.username ?? ""}
      secretLabel="Password / Secret Key"
      missingSecret="Enter your password or secret key."
      save={async ({ username, password }) => {
        const passwordEncrypted = await encryptConnectionSecret(password);
        await test({ username, passwordEncrypted });
        await save({ ...stored, kind: "lodestar", category: "feesAndTaxes", username, passwordEncrypted });
      }}
    />
  );
}

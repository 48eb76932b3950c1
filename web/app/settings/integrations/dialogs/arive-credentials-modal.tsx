import { toastManager } from "@velto/ui/components/toast";
import { z } from "zod";
import { useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { failureSentence } from "@/lib/data/readable-error";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { encryptConnectionSecret, type OrgConnection, useSaveOrgConnection } from "../connection-writes";
import { FOREIGN_LOGIN, LoginForm } from "./login-form";

const schema = z.object({
  address: z.string().trim().min(1, "Enter your API address."),
  key: z.string().min(1, "Enter your API key."),
  portalUrl: z.string().trim(),
});

/** Where the company's loans go, and where its members open them there. */
export function AriveCredentialsModal({ connection }: { connection: OrgConnection | undefined }) {
  const closeDialog = useCloseDialog();
  const [error, setError] = useFailureLine("Couldn't Connect ARIVE");
  const save = useSaveOrgConnection(connection);
  const stored = connection?.config.kind === "arive" && "address" in connection.config ? connection.config : undefined;
  const form = useAppForm({
    defaultValues: { address: stored?.address ?? "", key: "", portalUrl: stored?.portalUrl ?? "" },
    validators: { onDynamic: schema },
    onSubmit: async ({ value: { address, key, portalUrl } }) => {
      setError(null);
      try {
        await save({
          category: "los",
          kind: "arive",
          address: address.trim(),
          keyEncrypted: await encryptConnectionSecret(key),
          portalUrl: portalUrl.trim() || undefined,
        });
      } catch (failure) {
        setError(failureSentence(failure, "ARIVE couldn't be connected. Try again."));
        return;
      }
      toastManager.add({
        type: "success",
        title: connection ? "ARIVE Updated" : "ARIVE Connected",
        description: "The first loan that you export shows whether ARIVE takes this key.",
      });
      closeDialog();
    },
  });
  return (
    <LoginForm
      form={form}
      error={error}
      footer={
        <form.AppForm>
          <form.SubscribeButton label={connection ? "Save Connection" : "Connect ARIVE"} />
        </form.AppForm>
      }
    >
      <form.AppField name="address">
        {(field) => (
          <field.TextField label="API Address" type="url" placeholder="https://…" autoComplete="off" autoFocus />
        )}
      </form.AppField>
      <form.AppField name="key">
        {(field) => <field.TextField label="API Key" type="password" autoComplete="off" {...FOREIGN_LOGIN} />}
      </form.AppField>
      <form.AppField name="portalUrl">
        {(field) => (
          <field.TextField label="Portal URL (optional)" type="url" placeholder="https://…" autoComplete="off" />
        )}
      </form.AppField>
    </LoginForm>
  );
}

import { Button } from "@velto/ui/components/button";
import { Dialog, DialogDescription, DialogHeader, DialogPopup, DialogTitle } from "@velto/ui/components/dialog";
import { Fieldset, Legend } from "@velto/ui/components/fieldset";
import { Text, TextLink } from "@velto/ui/components/text";
import { toastManager } from "@velto/ui/components/toast";
import { useState } from "react";
import { useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { Link } from "@/lib/navigation/link";
import { ENCOMPASS_KEYS_ADDRESS } from "@/lib/public-addresses";
import { type OrgConnection, testEllieMae, useSaveOrgConnection } from "../connection-writes";
import { type EncompassValues, step1Schema, step2Schema } from "./encompass-form";
import { FOREIGN_LOGIN, LoginForm } from "./login-form";

const ADVICE = "Check your credentials & try again.";

export interface EncompassCredentialsModalProps {
  connection: OrgConnection | undefined;
  defaultValues: EncompassValues;
}

/** Two steps: the API keys of the company's Encompass, then the login of one of its administrators. */
export function EncompassCredentialsModal({ connection, defaultValues }: EncompassCredentialsModalProps) {
  const closeDialog = useCloseDialog();
  const [step, setStep] = useState(0);
  const [error, setError] = useFailureLine("Couldn't Connect Encompass");
  const save = useSaveOrgConnection(connection);
  const system = useAppForm({
    defaultValues: defaultValues.step1,
    validators: { onDynamic: step1Schema },
    onSubmit: () => setStep(1),
  });
  const user = useAppForm({
    defaultValues: defaultValues.step2,
    validators: { onDynamic: step2Schema },
    onSubmit: async ({ value: { username, password } }) => {
      setError(null);
      const { clientId, clientSecret, instanceId } = system.state.values;
      try {
        const tested = await testEllieMae({ clientId, clientSecret, instanceId, username, password });
        if (tested.status === "error") {
          setError(`${tested.message ?? "Unable to connect Encompass."} ${ADVICE}`);
          return;
        }
        const { clientSecretEncrypted, passwordEncrypted } = tested;
        const secrets = { clientSecretEncrypted, passwordEncrypted };
        await save({ category: "los", kind: "encompass", clientId, instanceId, username, ...secrets });
      } catch (failure) {
        setError(`${failure instanceof Error ? failure.message : "Unable to connect Encompass."} ${ADVICE}`);
        return;
      }
      toastManager.add({ type: "success", title: connection ? "Encompass Updated" : "Encompass Connected" });
      closeDialog();
    },
  });
  const back = () => setStep(0);
  return (
    <>
      {/* The first step stays rendered below the second dialog, which returns the focus to its button. */}
      <div className={step === 0 ? "contents" : "hidden"}>
        <LoginForm
          form={system}
          footer={
            <system.AppForm>
              <system.SubscribeButton label="Enter User Credentials" />
            </system.AppForm>
          }
        >
          <Fieldset className="flex flex-col gap-5">
            <div className="flex flex-col gap-1">
              <Legend>System Credentials</Legend>
              <Text>
                Find these credentials in your{" "}
                <TextLink render={<Link href={ENCOMPASS_KEYS_ADDRESS} />}>Encompass Developer Portal</TextLink>.
              </Text>
            </div>
            <system.AppField name="clientId">
              {(field) => <field.TextField label="Client ID" autoComplete="off" autoFocus {...FOREIGN_LOGIN} />}
            </system.AppField>
            <system.AppField name="clientSecret">
              {(field) => (
                <field.TextField label="Client Secret" type="password" autoComplete="off" {...FOREIGN_LOGIN} />
              )}
            </system.AppField>
            <system.AppField name="instanceId">
              {(field) => (
                <field.TextField
                  label="Instance ID"
                  className="w-60"
                  placeholder="YOUR_INSTANCE_ID_HERE"
                  autoComplete="off"
                  {...FOREIGN_LOGIN}
                />
              )}
            </system.AppField>
          </Fieldset>
        </LoginForm>
      </div>
      <Dialog open={step === 1} onOpenChange={(open) => !open && back()}>
        <DialogPopup size="md" data-keeps-itself>
          <DialogHeader>
            <DialogTitle>Encompass User Credentials</DialogTitle>
            <DialogDescription>Create an admin user in Encompass & enter their credentials.</DialogDescription>
          </DialogHeader>
          <LoginForm
            form={user}
            error={error}
            footer={
              <>
                <Button variant="ghost" className="me-auto" onClick={back}>
                  Back
                </Button>
                <user.AppForm>
                  <user.SubscribeButton label="Connect Encompass" />
                </user.AppForm>
              </>
            }
          >
            <user.AppField name="username">
              {(field) => <field.TextField label="Username" autoComplete="off" {...FOREIGN_LOGIN} />}
            </user.AppField>
            <user.AppField name="password">
              {(field) => <field.TextField label="Password" type="password" autoComplete="off" {...FOREIGN_LOGIN} />}
            </user.AppField>
          </LoginForm>
        </DialogPopup>
      </Dialog>
    </>
  );
}

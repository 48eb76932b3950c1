import { PASSWORD_LENGTH } from "@velto/definitions/limits";
import { Button } from "@velto/ui/components/button";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { toastManager } from "@velto/ui/components/toast";
import { z } from "zod";
import { DialogForm } from "@/components/form/dialog-form";
import { useCloseDialog } from "./global-dialog";
import { authClient } from "@/lib/auth/auth-client";
import { useAppForm } from "@/components/form/form-hook";
import { useFailureLine } from "@/lib/data/use-failure-line";

const passwordSchema = z.object({
  currentPassword: z.string().min(1, "Enter your current password."),
  newPassword: z
    .string()
    .min(PASSWORD_LENGTH.least, `Use at least ${PASSWORD_LENGTH.least} characters.`)
    .max(PASSWORD_LENGTH.most, `Use at most ${PASSWORD_LENGTH.most} characters.`),
});

const ADVICE = "Check your current password & try again.";

/** Changes the password and ends every other sign-in of the account. */
async function updatePassword(passwords: z.infer<typeof passwordSchema>): Promise<void> {
  const { error } = await authClient.changePassword({ ...passwords, revokeOtherSessions: true });
  if (error) throw new Error(error.message);
}

export function ChangePasswordModal() {
  const closeDialog = useCloseDialog();
  const [failure, setFailure] = useFailureLine("Password Not Updated");
  const form = useAppForm({
    defaultValues: { currentPassword: "", newPassword: "" },
    validators: { onSubmit: passwordSchema },
    onSubmit: async ({ value }) => {
      setFailure(null);
      try {
        await updatePassword(value);
      } catch (error) {
        setFailure(error instanceof Error && error.message ? `${error.message} ${ADVICE}` : ADVICE);
        return;
      }
      toastManager.add({ type: "success", title: "Password Updated" });
      closeDialog();
    },
  });

  return (
    <DialogForm onSubmit={() => form.handleSubmit()}>
      <DialogBody className="flex flex-col gap-5">
        <form.AppField name="currentPassword">
          {(field) => (
            <field.TextField autoFocus label="Current Password" type="password" autoComplete="current-password" />
          )}
        </form.AppField>
        <form.AppField name="newPassword">
          {(field) => <field.TextField label="New Password" type="password" autoComplete="new-password" />}
        </form.AppField>
        {failure && (
          <p role="alert" className="text-destructive-foreground text-xs">
            {failure}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <form.Subscribe selector={(state) => state.isSubmitting}>
          {(isSubmitting) => (
            <Button type="submit" loading={isSubmitting}>
              Update Password
            </Button>
          )}
        </form.Subscribe>
      </DialogFooter>
    </DialogForm>
  );
}

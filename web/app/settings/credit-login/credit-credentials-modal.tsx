import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { useAction, useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { z } from "zod";
import { useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { optimistic } from "@/lib/data/optimistic";
import { failureSentence } from "@/lib/data/readable-error";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { FOREIGN_LOGIN, LoginForm } from "../integrations/dialogs/login-form";

const { save, getSettings, listMine } = api.creditCredentials;

const showLogin = optimistic<FunctionArgs<typeof save>>((store, { connectionId, purpose, ...typed }) => {
  const username = typed.username.trim();
  const logins = store.getQuery(listMine, {});
  const isSaved = (login: { connectionId: string; purpose: string }) =>
    login.connectionId === connectionId && login.purpose === purpose;
  if (logins)
    store.setQuery(
      listMine,
      {},
      logins.map((login) => (isSaved(login) ? { ...login, username } : login)),
    );
  if (purpose !== "organization") return;
  for (const { args, value } of store.getAllQueries(getSettings))
    if (value?.connectionId === connectionId)
      store.setQuery(getSettings, args, { ...value, organization: { username } });
});

export interface CreditCredentialsModalProps {
  connectionId: Id<"orgConnections">;
  /** Whose login it is, and for which reports. */
  purpose: "user" | "softPull" | "organization" | "admin";
  username?: string | undefined;
  clientId?: string | undefined;
}

const schema = (isAdmin: boolean) =>
  z
    .object({ username: z.string(), password: z.string(), clientId: z.string(), clientSecret: z.string() })
    .superRefine((values, context) => {
      const demand = (path: keyof typeof values, isThere: boolean, message: string) => {
        if (!isThere) context.addIssue({ code: "custom", path: [path], message });
      };
      // A password may begin or end with spaces, so it isn't trimmed.
      demand("username", values.username.trim() !== "", "Enter your username.");
      demand("password", values.password !== "", "Enter your password.");
      if (!isAdmin) return;
      demand("clientId", values.clientId.trim() !== "", "Enter your client ID.");
      demand("clientSecret", values.clientSecret !== "", "Enter your client secret.");
    });

/** A login at a credit agency. The agency checks it first: a login that it refuses isn't stored. */
export function CreditCredentialsModal({
  connectionId,
  purpose,
  username = "",
  clientId = "",
}: CreditCredentialsModalProps) {
  const closeDialog = useCloseDialog();
  const testLogin = useAction(api.creditClientApi.testLogin);
  const connectAdmin = useAction(api.creditClientApi.connect);
  const saveLogin = useMutation(save).withOptimisticUpdate(showLogin);
  const [error, setError] = useFailureLine("Couldn't Connect Credit Account");
  const isAdmin = purpose === "admin";
  const form = useAppForm({
    defaultValues: { username, password: "", clientId, clientSecret: "" },
    validators: { onDynamic: schema(isAdmin) },
    onSubmit: async ({ value }) => {
      setError(null);
      const login = { connectionId, username: value.username, password: value.password };
      try {
        if (isAdmin) await connectAdmin({ ...login, clientId: value.clientId, clientSecret: value.clientSecret });
        else {
          await testLogin({ ...login, purpose });
          await saveLogin({ ...login, purpose });
        }
        closeDialog();
      } catch (failure) {
        setError(failureSentence(failure, "Couldn't save your credentials. Try again."));
      }
    },
  });
  const secret = { type: "password", ...FOREIGN_LOGIN } as const;
  return (
    <LoginForm
      form={form}
      error={error}
      footer={
        <form.AppForm>
          <form.SubscribeButton label="Connect" />
        </form.AppForm>
      }
    >
      {isAdmin && (
        <>
          <form.AppField name="clientId">
            {(field) => <field.TextField label="Client ID" autoComplete="off" autoFocus {...FOREIGN_LOGIN} />}
          </form.AppField>
          <form.AppField name="clientSecret">
            {(field) => <field.TextField label="Client Secret" autoComplete="off" {...secret} />}
          </form.AppField>
        </>
      )}
      <form.AppField name="username">
        {(field) => (
          <field.TextField label="Username" autoComplete="username" autoFocus={!isAdmin} {...FOREIGN_LOGIN} />
        )}
      </form.AppField>
      <form.AppField name="password">
        {(field) => <field.TextField label="Password" autoComplete="current-password" {...secret} />}
      </form.AppField>
    </LoginForm>
  );
}

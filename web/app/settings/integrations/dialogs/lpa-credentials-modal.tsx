import { api } from "@velto/backend/convex/_generated/api";
import {
  LONGEST_LENDER_BRANCH,
  LPA_ROLE_OPTIONS,
  LPA_SUBMITTING_ROLES,
  lpaNumberFault,
  lpaNumberLength,
  type LpaRole,
} from "@velto/definitions/integrations/lpa";
import {
  Collapsible,
  CollapsibleArrow,
  CollapsibleContent,
  CollapsibleTrigger,
} from "@velto/ui/components/collapsible";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input } from "@velto/ui/components/input";
import { Text } from "@velto/ui/components/text";
import { toastManager } from "@velto/ui/components/toast";
import { useAction, useMutation } from "convex/react";
import type { FunctionArgs } from "convex/server";
import { z } from "zod";
import { CancelButton, globalDialog, returnDialog } from "@/app/frame/dialogs/global-dialog";
import { useAppForm } from "@/components/form/form-hook";
import { optimistic } from "@/lib/data/optimistic";
import { failureSentence } from "@/lib/data/readable-error";
import { type LpaSetupOptions, type OrgConnection, savingLogins } from "../connection-writes";
import { FOREIGN_LOGIN, LoginForm } from "./login-form";

interface LpaValues {
  role: LpaRole;
  tpoNumber: string;
  lenderBranch: string;
  username: string;
  password: string;
  /** Empty for direct submissions. */
  sponsoringLenderKey: string;
}

/** The server's own login needs no name or number. */
const credentialsSchema = (isManaged: boolean, hasPassword: boolean) =>
  z
    .object({
      lenderBranch: z.string().trim().max(LONGEST_LENDER_BRANCH, "Use at most 4 characters."),
      role: z.enum(LPA_SUBMITTING_ROLES),
      username: isManaged ? z.string() : z.string().trim().min(1, "Enter your S2S username."),
      tpoNumber: z.string().trim(),
      password: isManaged || hasPassword ? z.string() : z.string().min(1, "Enter your S2S password."),
      sponsoringLenderKey: z.string(),
    })
    .superRefine(({ role, tpoNumber }, context) => {
      const message = isManaged ? undefined : lpaNumberFault(role, tpoNumber);
      if (message) context.addIssue({ code: "custom", path: ["tpoNumber"], message });
    });

function storedValues(connection: OrgConnection | undefined): LpaValues {
  const config =
    connection?.config.kind === "freddie-mac" && "role" in connection.config ? connection.config : undefined;
  const {
    role = "MortgageBroker",
    tpoNumber = "",
    lenderBranch = "",
    username = "",
    sponsoringLenderKey = "",
  } = config ?? {};
  return { role, tpoNumber, lenderBranch, username, sponsoringLenderKey, password: "" };
}

const { testFreddieMac, saveFreddieMac, listForOrg, getByKind } = api.orgConnections;
const KIND = { kind: "freddie-mac" };

const showSaved = optimistic<FunctionArgs<typeof saveFreddieMac>>((store, typed, _id) => {
  const rows = store.getQuery(listForOrg, {});
  const single = store.getQuery(getByKind, KIND);
  const now = Date.now();
  const orgId = store.getQuery(api.organizationMemberships.getSelf, {})?.orgId ?? "";
  const base = rows?.find(({ config }) => config.kind === KIND.kind) ?? single ?? { _id, _creationTime: now, orgId };
  const config = { category: "aus", kind: "freddie-mac", ...typed, password: "" };
  const row = { ...base, config, status: "healthy", updatedAt: now } as OrgConnection;
  if (rows) store.setQuery(listForOrg, {}, [...rows.filter((other) => other.config.kind !== KIND.kind), row]);
  if (single !== undefined) store.setQuery(getByKind, KIND, row);
});

export interface LpaCredentialsModalProps {
  connection: OrgConnection | undefined;
  setup: LpaSetupOptions;
  /** What was typed before the settings were refused, and the reason. */
  initialValues?: LpaValues;
  initialError?: string;
}

/** Closes at once. If the settings are refused, it opens again with what was typed and the reason. */
export function LpaCredentialsModal({ connection, setup, initialValues, initialError }: LpaCredentialsModalProps) {
  const isManaged = setup.credentialSource === "environment";
  const stored = storedValues(connection);
  const hasPassword = stored.username !== "";
  const { sponsoringLenderKey: sponsor } = initialValues ?? stored;
  /** A lender that no longer sponsors loans must be replaced before anything is saved. */
  const needsSponsor = sponsor !== "" && !setup.sponsoringLenders.some(({ key }) => key === sponsor);
  const test = useAction(testFreddieMac);
  const save = useMutation(saveFreddieMac).withOptimisticUpdate(showSaved);

  const saveInBackground = async (values: LpaValues) => {
    const { role, username, tpoNumber, password, lenderBranch, sponsoringLenderKey } = values;
    savingLogins.add([{ key: KIND.kind }]);
    try {
      const login = {
        role,
        username: isManaged ? "" : username.trim(),
        password: isManaged ? undefined : password || undefined,
        tpoNumber: isManaged ? "" : tpoNumber.trim(),
        lenderBranch: lenderBranch.trim() || undefined,
        sponsoringLenderKey: role === "LoanSeller" ? undefined : sponsoringLenderKey || undefined,
      };
      await test(login);
      await save(login);
      toastManager.add({ type: "success", title: "LPA settings saved" });
    } catch (error) {
      const reason = failureSentence(error, "Unable to save LPA settings. Try again.");
      const again = { connection, setup, initialValues: values, initialError: reason };
      returnDialog({ title: "Freddie Mac LPA", size: "md", content: <LpaCredentialsModal {...again} /> });
    } finally {
      savingLogins.remove([KIND.kind]);
    }
  };
  const form = useAppForm({
    defaultValues: initialValues ?? stored,
    validators: { onDynamic: credentialsSchema(isManaged, hasPassword) },
    onSubmit: ({ value }) => {
      globalDialog.close();
      void saveInBackground(value);
    },
  });
  return (
    <LoginForm
      form={form}
      error={initialError}
      footer={
        <>
          <CancelButton />
          <form.AppForm>
            <form.SubscribeButton label="Save LPA Settings" />
          </form.AppForm>
        </>
      }
    >
      <form.AppField name="role">
        {(field) => (
          <field.SelectField label="LPA User Role" items={LPA_ROLE_OPTIONS} itemToStringValue={({ value }) => value} />
        )}
      </form.AppField>
      <form.Subscribe selector={({ values }) => values.role}>
        {(role) =>
          isManaged ? (
            <Field disabled>
              <FieldLabel>{numberLabel(role)}</FieldLabel>
              <Input
                value={setup.environmentCredentials[role === "LoanSeller" ? "sellerNumber" : "tpoNumber"] ?? ""}
                placeholder="Missing server configuration"
              />
            </Field>
          ) : (
            <form.AppField name="tpoNumber">
              {(field) => (
                <field.TextField
                  label={numberLabel(role)}
                  inputMode="numeric"
                  autoComplete="off"
                  maxLength={lpaNumberLength(role)}
                  required
                />
              )}
            </form.AppField>
          )
        }
      </form.Subscribe>
      <form.AppField name="lenderBranch">
        {(field) => (
          <field.TextField label="Lender Branch (optional)" autoComplete="off" maxLength={LONGEST_LENDER_BRANCH} />
        )}
      </form.AppField>
      {isManaged ? (
        <form.Subscribe selector={({ values }) => values}>
          {(values) => <EnvironmentCredentials values={values} setup={setup} />}
        </form.Subscribe>
      ) : (
        <>
          <form.AppField name="username">
            {(field) => <field.TextField label="S2S Username" autoComplete="off" required {...FOREIGN_LOGIN} />}
          </form.AppField>
          <form.AppField name="password">
            {(field) => (
              <field.TextField
                label="S2S Password"
                type="password"
                autoComplete="off"
                placeholder={hasPassword ? "Leave blank to keep the saved password" : undefined}
                required={!hasPassword}
                {...FOREIGN_LOGIN}
              />
            )}
          </form.AppField>
        </>
      )}
      <form.Subscribe selector={({ values }) => values.role}>
        {(role) =>
          role !== "LoanSeller" && (
            <Collapsible defaultOpen={needsSponsor}>
              <CollapsibleTrigger className="flex w-fit items-center gap-1.5 font-medium">
                <CollapsibleArrow />
                Advanced
              </CollapsibleTrigger>
              <CollapsibleContent>
                <div className="flex flex-col gap-2 pt-3">
                  <form.AppField name="sponsoringLenderKey">
                    {(field) => (
                      <field.SelectField
                        label="Default Sponsoring Lender"
                        items={[
                          { label: "No sponsoring lender", value: "" },
                          ...setup.sponsoringLenders.map(({ key, name }) => ({ label: name, value: key })),
                        ]}
                        itemToStringValue={({ value }) => value}
                      />
                    )}
                  </form.AppField>
                  <Text className="text-xs">
                    Select a lender approved to sponsor your organization. It will be included automatically in LPA
                    submissions. Choose no lender for direct submissions.
                  </Text>
                </div>
              </CollapsibleContent>
            </Collapsible>
          )
        }
      </form.Subscribe>
      {setup.environment === "sandbox" && (
        <Text>This environment submits to Freddie Mac’s testing service. Use the matching S2S test credentials.</Text>
      )}
    </LoginForm>
  );
}

const numberLabel = (role: LpaRole) => (role === "LoanSeller" ? "Seller/Servicer Number" : "TPO Number");

/** Changes with the chosen role and lender. */
function EnvironmentCredentials({ values, setup }: { values: LpaValues; setup: LpaSetupOptions }) {
  const { sellerReady, tpoReady, tpoNumber } = setup.environmentCredentials;
  const isSponsored = values.sponsoringLenderKey !== "";
  const isReady = values.role === "LoanSeller" ? sellerReady : isSponsored ? sellerReady && !!tpoNumber : tpoReady;
  return (
    <Text role={isReady ? undefined : "status"}>
      Development S2S credentials are supplied by the server environment.{" "}
      {isReady
        ? "The matching test account is configured."
        : "Complete the server’s LPA test-account configuration before saving or submitting."}
    </Text>
  );
}

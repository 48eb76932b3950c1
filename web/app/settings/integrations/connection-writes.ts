import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import { optimistic } from "@/lib/data/optimistic";
import { createPendingEntries } from "@/lib/data/pending-entries";
import { settingsAction } from "@/lib/settings-request";

export type OrgConnection = FunctionReturnType<typeof api.orgConnections.listForOrg>[number];
export type LpaSetupOptions = FunctionReturnType<typeof api.orgConnections.lpaSetupOptions>;
type TypedConfig = FunctionArgs<typeof api.orgConnections.insert>["config"];

const list = api.orgConnections.listForOrg;

/** By kind, the logins that the service is still trying out: their integrations show as enabled. */
export const savingLogins = createPendingEntries<{ key: string }>();

/** Cached results never hold secrets, not even encrypted ones. */
const withoutSecrets = (config: TypedConfig) =>
  Object.fromEntries(
    Object.entries(config).map(([name, value]) => [name, name.endsWith("Encrypted") ? "" : value]),
  ) as TypedConfig;

const showInserted = optimistic<FunctionArgs<typeof api.orgConnections.insert>>((store, { config, status }, _id) => {
  const others = (store.getQuery(list, {}) ?? []).filter((row) => row.config.kind !== config.kind);
  const now = Date.now();
  const row = { _id, _creationTime: now, updatedAt: now, orgId: "", config: withoutSecrets(config), status };
  store.setQuery(list, {}, [...others, row as OrgConnection]);
});

const showUpdated = optimistic<FunctionArgs<typeof api.orgConnections.update>>((store, { id, update }) => {
  const rows = store.getQuery(list, {});
  const change = { ...update, ...(update.config && { config: withoutSecrets(update.config) }), updatedAt: Date.now() };
  if (rows)
    store.setQuery(
      list,
      {},
      rows.map((row) => (row._id === id ? { ...row, ...change } : row)),
    );
});

/** Stores a typed login. Failures are thrown for the dialog to show. */
export function useSaveOrgConnection(connection: OrgConnection | undefined) {
  const insert = useMutation(api.orgConnections.insert).withOptimisticUpdate(showInserted);
  const update = useMutation(api.orgConnections.update).withOptimisticUpdate(showUpdated);
  return async (config: TypedConfig, isOtherAccount?: boolean): Promise<void> => {
    if (connection) await update({ id: connection._id, update: { config, status: "healthy" }, isOtherAccount });
    else await insert({ config, status: "healthy" });
  };
}

export const encryptConnectionSecret = async (secret: string): Promise<string> =>
  (await settingsAction("encryptConnectionSecret", [secret])) as string;

export interface EncompassLogin {
  clientId: string;
  clientSecret: string;
  instanceId: string;
  username: string;
  password: string;
}

type EncompassTest =
  | { status: "success"; clientSecretEncrypted: string; passwordEncrypted: string }
  | { status: "error"; message?: string };

export const testEllieMae = async (login: EncompassLogin): Promise<EncompassTest> =>
  (await settingsAction("testEllieMae", [login])) as EncompassTest;

/** The dialog's sentence for a login that was refused. */
export function credentialsFailure(error: unknown, title: string): string {
  const reason = error instanceof Error && error.message ? `${error.message} ` : "";
  return `${reason}Check your ${title} credentials & try again.`;
}

import { api } from "@velto/backend/convex/_generated/api";
import { present } from "@velto/utils/present";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import type { OrgConnection } from "../connection-writes";

const { getSettings, listMine } = api.creditCredentials;
const { getByKind, listForOrg } = api.orgConnections;

export type CreditProviderSettings = FunctionReturnType<typeof getSettings>;
type Change = FunctionArgs<typeof api.creditCredentials.setSettings>;
type CreditConnection = OrgConnection & { config: Extract<OrgConnection["config"], { category: "credit" }> };

const isCredit = (row: OrgConnection): row is CreditConnection => row.config.category === "credit";

function changed(row: OrgConnection, { kind, enabled, credentialMode, softPullCredentials }: Change): OrgConnection {
  if (!isCredit(row) || row.config.kind !== kind) return row;
  return {
    ...row,
    status: enabled === undefined ? row.status : enabled ? "healthy" : "disabled",
    config: {
      ...row.config,
      ...present({ credentialMode, softPullCredentials }),
      ...(enabled === false && { defaultProvider: false }),
    },
  };
}

/**
 * Members' own logins disappear at once when they are no longer needed; newly needed ones arrive with the live result.
 */
export function showSettings(store: OptimisticLocalStore, change: Change): void {
  const { kind, ...fields } = change;
  const settings = store.getQuery(getSettings, { kind });
  if (settings) store.setQuery(getSettings, { kind }, { ...settings, ...present(fields) });
  for (const { args, value } of store.getAllQueries(getByKind))
    if (value) store.setQuery(getByKind, args, changed(value, change));
  const rows = store.getQuery(listForOrg, {});
  if (rows)
    store.setQuery(
      listForOrg,
      {},
      rows.map((row) => changed(row, change)),
    );
  const logins = store.getQuery(listMine, {});
  const isGone = (purpose: string) =>
    fields.enabled === false ||
    fields.credentialMode === "organization" ||
    (fields.softPullCredentials === false && purpose === "softPull");
  if (logins)
    store.setQuery(
      listMine,
      {},
      logins.filter((login) => login.kind !== kind || !isGone(login.purpose)),
    );
}

/** Shows the older account on the page of the network to which it is moved. */
export function showMoved(
  store: OptimisticLocalStore,
  { id, kind }: FunctionArgs<typeof api.orgConnections.migrateCreditRoute>,
): void {
  const rows = store.getQuery(listForOrg, {});
  const moved = rows?.find(({ _id }) => _id === id);
  if (!rows || !moved || !isCredit(moved)) return;
  store.setQuery(
    listForOrg,
    {},
    rows.map((row) => (row === moved ? { ...moved, config: { ...moved.config, kind } } : row)),
  );
  const settings = store.getQuery(getSettings, { kind });
  const { credentialMode = "organization", softPullCredentials = false, accountId } = moved.config;
  if (settings)
    store.setQuery(
      getSettings,
      { kind },
      {
        ...settings,
        connectionId: id,
        enabled: moved.status === "healthy",
        credentialMode,
        softPullCredentials,
        organization: accountId ? { username: accountId } : null,
      },
    );
}

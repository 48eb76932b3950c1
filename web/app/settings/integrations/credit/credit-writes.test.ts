import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { expect, test } from "vitest";
import { QueryStore } from "@/testing/query-store";
import { showMoved, showSettings } from "./credit-writes";

const { getSettings, listMine, setSettings, save } = api.creditCredentials;
const { getByKind, listForOrg, migrateCreditRoute } = api.orgConnections;

/** Two companies: one with a default agency, one in which each member has both logins. */
async function openAgency() {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const nora = company.as("Nora");
  await nora.mutation(setSettings, { kind: "acranet", enabled: true, credentialMode: "organization" });
  const xactus = { kind: "xactus", enabled: true, softPullCredentials: true };
  const connectionId = await nora.mutation(setSettings, xactus);
  const login = { connectionId, username: "nora", password: "secret" };
  for (const purpose of ["user", "softPull"] as const) await nora.mutation(save, { ...login, purpose });
  const read = async (kind: string) => ({
    settings: await nora.query(getSettings, { kind }),
    single: await nora.query(getByKind, { kind }),
    list: await nora.query(listForOrg, {}),
    logins: await nora.query(listMine, {}),
  });
  const open = async (kind: string) => {
    const { settings, single, list, logins } = await read(kind);
    const store = new QueryStore()
      .add(getSettings, { kind }, settings)
      .add(getByKind, { kind }, single)
      .add(listForOrg, {}, list)
      .add(listMine, {}, logins);
    const shown = () => ({
      settings: store.getQuery(getSettings, { kind }),
      single: store.getQuery(getByKind, { kind }),
      list: store.getQuery(listForOrg, {}),
      logins: store.getQuery(listMine, {}),
    });
    return { store, shown };
  };
  return { backend, company, nora, read, open };
}

const withoutTimes = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value, (name, each: unknown) => (name === "updatedAt" ? undefined : each)));

test.each([{ enabled: false }, { credentialMode: "organization" as const }, { softPullCredentials: false }])(
  "an agency is shown with %j as it will be stored",
  async (change) => {
    const { nora, read, open } = await openAgency();
    const { store, shown } = await open("xactus");
    const args = { kind: "xactus", ...change };
    showSettings(store, args);
    await nora.mutation(setSettings, args);
    const stored = await read("xactus");
    expect(withoutTimes(shown())).toEqual(withoutTimes(stored));
  },
);

test("the older account is shown on its new page as it will be stored", async () => {
  const { backend, company, nora, read, open } = await openAgency();
  const id = await backend.run((ctx) =>
    ctx.db.insert("orgConnections", {
      orgId: company.orgId,
      status: "healthy",
      updatedAt: 0,
      config: { category: "credit", kind: "advantage-credit-bureau", accountId: "coo", passwordEncrypted: "sealed" },
    }),
  );
  const kind = "advantage-credit-bureau-sharperlending";
  const { store, shown } = await open(kind);
  showMoved(store, { id, kind });
  await nora.mutation(migrateCreditRoute, { id, kind });
  expect(shown().settings).toEqual((await read(kind)).settings);
});

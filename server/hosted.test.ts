import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseEnv } from "node:util";
import { afterAll, expect, test, vi } from "vitest";
import { bringBackHosted, type Convex, copyHosted, deploy, readSettings, RowsRefused } from "./hosted";

const folder = mkdtempSync(join(tmpdir(), "velto-hosted-"));
afterAll(() => {
  rmSync(folder, { recursive: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** How a ZIP file with one entry ends. */
const LIST = `PK\x05\x06${"\0".repeat(6)}\x01${"\0".repeat(11)}`;

type Rows = { sealedWith?: string | undefined; version: number };

/** A deployment as its command line shows it. Its functions are of the second version. */
function newDeployment() {
  const state = {
    settings: {} as Record<string, string | undefined>,
    rows: { version: 2 } as Rows,
    isAway: false,
    isCutOff: false,
    live: "none",
    kept: true,
  };
  const { settings } = state;
  const convex: Convex = async ([command, what, ...rest], { input = "", functions = "present" } = {}) => {
    const file = rest.at(-1)!;
    if (command === "deploy" && functions === "present" && state.rows.version < 2) throw new RowsRefused("No fit.");
    if (command === "deploy" && functions === "earlier" && !state.kept) throw new Error("Not here any more.");
    if (command === "deploy") state.live = functions;
    if (command === "export") writeFileSync(file, JSON.stringify(state.rows) + (state.isCutOff ? "" : LIST));
    if (command === "import") state.rows = JSON.parse(readFileSync(file, "utf8").split("PK")[0]!) as Rows;
    if (command === "run" && state.isAway) throw new Error("The network is down.");
    if (command === "run") {
      const opens = [settings.SEAL_KEY, settings.SEAL_KEY_BEFORE, undefined].includes(state.rows.sealedWith);
      state.rows = { version: 2, sealedWith: opens ? settings.SEAL_KEY : "lost" };
    }
    if (command === "env" && what === "set") Object.assign(settings, parseEnv(input));
    if (command === "env" && what === "remove") delete settings[file];
    return Object.entries(settings).reduce((text, [name, value]) => `${text}${name}=${value}\n`, "");
  };
  return { state, settings, convex };
}

test("a hosted backend gets its keys once, and whatever was sealed or stored before can be read after", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.stubEnv("VELTO_WEB_ORIGIN", "https://velto.test/");
  vi.stubEnv("VELTO_ADMIN_KEY", "prod:name|a$b#c");
  const { state, settings, convex } = newDeployment();
  await deploy(convex);
  const first = { ...settings };
  expect(first).toMatchObject({
    AUTH_ISSUER: "https://velto.test",
    AUTH_JWKS_URL: "https://velto.test/api/auth/convex/jwks",
    VELTO_ADMIN_KEY: "prod:name|a$b#c",
    SEAL_KEY: expect.stringMatching(/^[0-9a-f]{64}$/) as string,
    VAPID_PRIVATE_KEY: expect.any(String) as string,
  });
  settings.CREDIT_KEY = "credit";
  state.rows.version = 1;
  await copyHosted(convex, folder);
  await deploy(convex);
  expect(state.rows.version).toBe(2);
  expect(settings).toEqual({ ...first, CREDIT_KEY: "credit" });

  // The deployment fails midway, and the same command is run again.
  state.isAway = true;
  await expect(deploy(convex, { isSealRenewed: true })).rejects.toThrow("network");
  state.isAway = false;
  await deploy(convex, { isSealRenewed: true });
  expect(settings.SEAL_KEY).not.toBe(first.SEAL_KEY);
  expect(settings.SEAL_KEY_BEFORE).toBeUndefined();
  expect(state.rows.sealedWith).toBe(settings.SEAL_KEY);

  const other = newDeployment();
  await deploy(other.convex);
  for (const { state: now, settings: own, convex: target } of [{ state, settings, convex }, other]) {
    await bringBackHosted(target, folder, join(folder, "aside"));
    expect(now.rows).toEqual({ version: 2, sealedWith: own.SEAL_KEY });
  }
  // A copy that is only being tried must send nothing to borrowers or partners.
  expect(other.settings.CREDIT_KEY).toBeUndefined();
  await deploy(other.convex, { before: readSettings(join(folder, "backend.env")) });
  expect(other.settings).toMatchObject({ CREDIT_KEY: "credit", SEAL_KEY: other.state.rows.sealedWith });
  expect(other.settings.SEAL_KEY_BEFORE).toBeUndefined();
  await expect(bringBackHosted(convex, tmpdir(), folder)).rejects.toThrow("no copy of the backend");
  state.isCutOff = true;
  await expect(copyHosted(convex, folder)).rejects.toThrow("is damaged");
  // What can't be kept isn't replaced, and leaves nothing that passes for a copy.
  const { rows } = state;
  await expect(bringBackHosted(convex, folder, join(folder, "half"))).rejects.toThrow("is damaged");
  expect([state.rows, existsSync(join(folder, "half"))]).toEqual([rows, false]);
});

test("an update that fails leaves the earlier functions live, or says what is", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.stubEnv("VELTO_WEB_ORIGIN", "https://velto.test/");
  vi.stubEnv("VELTO_ADMIN_KEY", "prod:name|key");
  const { state, convex } = newDeployment();
  await deploy(convex);
  Object.assign(state, { rows: { version: 1 }, isAway: true });
  await expect(deploy(convex)).rejects.toThrow(/The network is down\.\n.*functions of before are live/);
  expect(state.live).toBe("earlier");
  state.kept = false;
  await expect(deploy(convex)).rejects.toThrow("let nobody work now");
  expect(state.live).toBe("unchecked");
});

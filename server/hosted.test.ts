import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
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

type Rows = { sealedWith?: string | undefined; version: number };

/** A deployment as its command line shows it. Its functions are of the second version. */
function newDeployment() {
  const state = { settings: {} as Record<string, string | undefined>, rows: { version: 2 } as Rows, isAway: false };
  const { settings } = state;
  const convex: Convex = async ([command, what, ...rest], { input = "", uncheckedRows = false } = {}) => {
    const file = rest.at(-1)!;
    if (command === "deploy" && state.rows.version < 2 && !uncheckedRows) throw new RowsRefused();
    if (command === "export") writeFileSync(file, JSON.stringify(state.rows));
    if (command === "import") state.rows = JSON.parse(readFileSync(file, "utf8")) as Rows;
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
});

import { fork } from "node:child_process";
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { checks } from "./contract/checks";

const source = join(import.meta.dirname, "contract");
const PATIENCE = 180_000;

/** Electron's program isn't among the installed packages; where it is installed, it has to pass too. */
function electronProgram(): string | null {
  const folder = join(import.meta.dirname, "../../../node_modules/electron");
  const name = join(folder, "path.txt");
  const program = existsSync(name) ? join(folder, "dist", readFileSync(name, "utf8").trim()) : null;
  return program && existsSync(program) ? program : null;
}

interface NetworkLog {
  constants: { logEventTypes: Record<string, number> };
  events: { type: number; params?: { host?: string } }[];
}

const platforms: [string, string | null][] = [
  ["Chromium", process.execPath],
  ["Electron", electronProgram()],
];

describe.each(platforms)("%s", (_, program) => {
  const results = new Map<string, string | null>();
  let folder = "";

  beforeAll(async () => {
    if (!program) return;
    folder = mkdtempSync(join(tmpdir(), "velto-contract-"));
    mkdirSync(join(folder, "pages"));
    for (const page of ["index", "sign-in", "call", "audio"])
      copyFileSync(join(source, "page.html"), join(folder, "pages", `${page}.html`));
    const common = { tsconfig: true, external: ["electron", "electron/main"] };
    await Promise.all([
      build({
        ...common,
        input: join(source, "bridge.ts"),
        output: { file: join(folder, "bridge.cjs"), format: "cjs" },
      }),
      build({
        ...common,
        input: join(source, "program.ts"),
        platform: "node",
        output: { dir: join(folder, "program"), format: "esm", entryFileNames: "[name].mjs" },
      }),
    ]);
    const child = fork(join(folder, "program/program.mjs"), {
      execPath: program,
      execArgv: [],
      env: { ...process.env, CONTRACT_FOLDER: folder, LANGUAGE: "de" },
    });
    child.on("message", ({ name, error }: { name: string; error: string | null }) => results.set(name, error));
    await new Promise((resolve) => child.once("exit", resolve));
  }, PATIENCE);
  afterAll(() => {
    if (folder) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });

  test.skipIf(!program)("calls nobody outside by itself", () => {
    const file = join(folder, "network.json");
    if (!existsSync(file)) return;
    const { constants, events } = JSON.parse(readFileSync(file, "utf8")) as NetworkLog;
    const lookUps = events.filter(({ type }) => type === constants.logEventTypes.HOST_RESOLVER_MANAGER_REQUEST);
    const hosts = new Set(lookUps.map(({ params }) => params?.host));
    hosts.delete(undefined);
    expect([...hosts].filter((host) => !/127\.0\.0\.1|localhost|~notfound|velto\.invalid/.test(host!))).toEqual([]);
  });

  test.skipIf(!program).each(Object.keys(checks))("%s", (name) => {
    expect(results.get(name), "what the check found").toBeNull();
  });
});

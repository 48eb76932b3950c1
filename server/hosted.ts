import {
  closeSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { parseEnv } from "node:util";
import { makeFunctionKeys } from "./deployment/secrets";
import { addressSetting, setting } from "./setting";

interface Options {
  input?: string;
  /** Which functions a deployment takes: also the present ones without checks of stored rows, or those that were live. */
  functions?: "present" | "unchecked" | "earlier";
}

/** The command line of the hosted deployment. Gives what it prints, and fails when the command does. */
export type Convex = (args: string[], options?: Options) => Promise<string>;

/** Stored rows don't fit the schema that was to be deployed. */
export class RowsRefused extends Error {}

type Settings = Record<string, string | undefined>;

const DATA = "backend.zip";
const SETTINGS = "backend.env";

export async function copyHosted(convex: Convex, folder: string): Promise<void> {
  const file = join(folder, DATA);
  await convex(["export", "--include-file-storage", "--path", file]);
  if (!listsFiles(readEnd(file))) throw new Error(`${file} is damaged: it has no list of its contents.`);
  writeFileSync(join(folder, SETTINGS), await listSettings(convex), { mode: 0o600 });
}

/** A ZIP file ends with the list of its contents, and a comment of at most 64 KB: one that was cut off lacks both. */
function readEnd(file: string): Buffer {
  const handle = openSync(file, "r");
  try {
    const { size } = fstatSync(handle);
    const end = Buffer.alloc(Math.min(size, 65_557));
    readSync(handle, end, 0, end.length, size - end.length);
    return end;
  } finally {
    closeSync(handle);
  }
}

function listsFiles(end: Buffer): boolean {
  const list = end.lastIndexOf("PK\x05\x06");
  return list >= 0 && end.length >= list + 22 && end.readUInt16LE(list + 10) > 0;
}

const listSettings = (convex: Convex) => convex(["env", "list", "--include-values"]);

export const readSettings = (file: string): Settings => parseEnv(readFileSync(file, "utf8"));

const KEYS = [...Object.keys(makeFunctionKeys()), "SEAL_KEY_BEFORE"];

/** Saves the present data to the folder `aside` first, from which it can be brought back in the same way. */
export async function bringBackHosted(convex: Convex, copy: string, aside: string): Promise<void> {
  if (!readdirSync(copy).includes(DATA)) throw new Error(`There is no copy of the backend in ${copy}.`);
  const settings = readSettings(join(copy, SETTINGS));
  // With the settings of its outside services, a copy that is only being tried would write to real borrowers.
  const before = Object.fromEntries(Object.entries(settings).filter(([name]) => KEYS.includes(name)));
  mkdirSync(aside, { recursive: true, mode: 0o700 });
  let isKept = false;
  try {
    await deploy(convex, { before }, async () => {
      await copyHosted(convex, aside);
      isKept = true;
      await convex(["import", "--replace-all", "--yes", join(copy, DATA)]);
    });
  } catch (error) {
    if (isKept)
      throw new Error(
        `${(error as Error).message}\nWhat was there before is in ${aside}. Run this again, or bring that back.`,
        { cause: error },
      );
    // Half a copy would pass for one, and each new try would leave another.
    rmSync(aside, { recursive: true, force: true });
    throw error;
  }
}

interface Keys {
  /** Earlier settings, used for those that the deployment lacks. */
  before?: Settings;
  /** Seals everything with a new key. */
  isSealRenewed?: boolean;
}

/** A deployment that broke off is finished by the next call. */
export async function deploy(convex: Convex, keys: Keys = {}, replaceRows?: () => Promise<void>): Promise<void> {
  const web = ofWebService();
  const known: Settings = parseEnv(await listSettings(convex));
  const next = { ...nextKeys(known, keys), ...web };
  const changes = Object.entries(next).filter(([name, value]) => value !== undefined && value !== known[name]);
  if (changes.length > 0) await convex(["env", "set", "--force"], { input: changes.map(toLine).join("") });

  const isRefused = replaceRows !== undefined || (await refusesRows(convex));
  if (isRefused) {
    console.error("The stored rows are brought to this version first.");
    await convex(DEPLOY, { functions: "unchecked" });
  }
  try {
    await replaceRows?.();
    await convex(["run", "migrations:run"]);
    // Rows of an earlier version fit only now.
    if (isRefused) await convex(DEPLOY);
  } catch (error) {
    const state = isRefused
      ? await putBack(convex)
      : "The functions of this version are live, and everybody can go on working. Run this again once its reason is mended.";
    throw new Error(`${(error as Error).message}\n${state}`, { cause: error });
  }
  if (next.SEAL_KEY_BEFORE) await convex(["env", "remove", "SEAL_KEY_BEFORE"]);
}

/** Nobody should go on working with functions that store rows of any shape. Tells what is live now, and what to do. */
const putBack = (convex: Convex): Promise<string> =>
  convex(DEPLOY, { functions: "earlier" }).then(
    () => "The functions of before are live again, so everybody can go on working.",
    () =>
      "The functions of this version are live, and store rows unchecked: let nobody work now. Bring the last copy back (docs/server.md, Copies), or run this again once its reason is mended.",
  );

/** Without the last option the command asks about each index of a large table, and no person is there to answer. */
const DEPLOY = ["deploy", "--codegen", "disable", "--skip-large-indexes-check"];

const refusesRows = (convex: Convex): Promise<boolean> =>
  convex(DEPLOY).then(
    () => false,
    (error) => {
      if (error instanceof RowsRefused) return true;
      throw error;
    },
  );

/** The settings that tell the functions about the web service. */
function ofWebService(): Settings {
  const origin = addressSetting("VELTO_WEB_ORIGIN");
  return {
    VELTO_WEB_ORIGIN: origin,
    AUTH_ISSUER: origin,
    AUTH_JWKS_URL: `${origin}/api/auth/convex/jwks`,
    VELTO_ADMIN_KEY: setting("VELTO_ADMIN_KEY"),
  };
}

/** All else stays as it is. A deployment that lacks something gets what was there before, or a key of its own. */
function nextKeys(known: Settings, { before = {}, isSealRenewed }: Keys): Settings {
  const next: Settings = { ...makeFunctionKeys(), ...before, ...known };
  if (isSealRenewed && known.SEAL_KEY && !known.SEAL_KEY_BEFORE)
    return { ...next, SEAL_KEY: makeFunctionKeys().SEAL_KEY, SEAL_KEY_BEFORE: known.SEAL_KEY };
  const other = [before.SEAL_KEY, before.SEAL_KEY_BEFORE].find((key) => key && key !== next.SEAL_KEY);
  return other ? { ...next, SEAL_KEY_BEFORE: other } : next;
}

/** As in the files that such settings are kept in, which know no way to write a quote within its own kind. */
function toLine([name, value = ""]: [string, string | undefined]): string {
  const quote = ["'", "`", '"'].find((mark) => !value.includes(mark));
  if (!quote) throw new Error(`${name} holds every kind of quotes. Set it by hand: npx convex env set ${name}`);
  return `${name}=${quote}${value}${quote}\n`;
}

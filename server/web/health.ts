import { statfsSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Backend } from "./backend";

/** Some days of accounts and letters: time enough to make room. */
const LEAST_SPACE = 200 * 1024 * 1024;
/** Results are kept this long: any caller may ask, and each check logs in at the mail server. */
const KEEP_MS = 30_000;
/** Copies are made each night. */
const COPY_MS = 48 * 3600 * 1000;

type Part = "disk" | "backend" | "mail" | "copy";
export type Health = Record<Part, "ok" | "fails">;

interface Checked {
  dataFolder: string;
  backend: Backend;
  checkMail: () => Promise<unknown>;
}

/** Whether members can work, for a monitoring program. The reason of a failure is in the log. */
export function createHealth({ dataFolder, backend, checkMail }: Checked, now: () => number = Date.now) {
  const changedAt = (name: string) => statSync(join(dataFolder, name), { throwIfNoEntry: false })?.mtimeMs;
  const checks: Record<Part, () => unknown> = {
    disk: () => {
      const { bavail, bsize } = statfsSync(dataFolder);
      if (bavail * bsize < LEAST_SPACE) throw new Error("Less than 200 MB are free.");
    },
    backend: async () => {
      // Fails sooner than other calls, so that an absent backend is reported at once.
      await backend.query("mirror:hasOrganizations", {});
      if ((await backend.action("signInService:isReached", {})) === false)
        throw new Error("It can't reach this service at VELTO_WEB_ORIGIN, or has another VELTO_ADMIN_KEY.");
    },
    mail: checkMail,
    copy: () => {
      const last = changedAt("copied") ?? changedAt("secret") ?? now();
      if (now() - last > COPY_MS) throw new Error("No copy was made for two days.");
    },
  };
  const check = async (part: Part): Promise<[Part, "ok" | "fails"]> => {
    try {
      await checks[part]();
      return [part, "ok"];
    } catch (error) {
      console.error(`Health: ${part} fails (${(error as Error).message.split("\n")[0]}).`);
      return [part, "fails"];
    }
  };
  let last: { at: number; health: Promise<Health> } | undefined;
  return (): Promise<Health> => {
    if (!last || Math.abs(now() - last.at) >= KEEP_MS) {
      const parts = Promise.all((Object.keys(checks) as Part[]).map(check));
      last = { at: now(), health: parts.then((found) => Object.fromEntries(found) as Health) };
    }
    return last.health;
  };
}

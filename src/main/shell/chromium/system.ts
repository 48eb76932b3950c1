import { execFile, spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** Opens a link in the system's program for it; false when there is none. */
export function openLink(url: string): Promise<boolean> {
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  return new Promise((resolve) => {
    const opener = spawn(program, [...args, url], { stdio: "ignore", detached: true });
    opener.once("error", () => resolve(false));
    // Some openers run until the browser ends; one that found no program ends at once.
    opener.once("exit", (code) => resolve(code === 0));
    setTimeout(() => resolve(true), 3000).unref();
    opener.unref();
  });
}

const run = promisify(execFile);
const OPENING_MS = 10_000;
/** The windows that were raised already, by the numbers that the desktop gives them. */
const raised = new Set<string>();

/**
 * Keeps a window above others. The engine can't, and it doesn't paint a covered window: a ringing call behind a large
 * window would never be seen. So this waits for the title in the desktop's list and not for the page. False where the
 * computer has no tool for it.
 */
export async function keepAbove(title: string): Promise<boolean> {
  if (process.platform !== "linux") return true;
  for (const end = Date.now() + OPENING_MS; Date.now() < end; await delay(100)) {
    try {
      const { stdout } = await run("wmctrl", ["-l"]);
      const named = stdout.split("\n").filter((line) => line.endsWith(` ${title}`));
      const fresh = named.map((line) => line.split(" ")[0] ?? "").filter((id) => !raised.has(id));
      for (const id of fresh) {
        raised.add(id);
        await run("wmctrl", ["-i", "-r", id, "-b", "add,above,sticky"]);
      }
      if (fresh.length > 0) return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
    }
  }
  return true;
}

/** Lets the desktop start a command for links of a scheme. */
export function registerLinks(scheme: string, command: string[]): boolean {
  if (process.platform !== "linux" || command.length === 0) return false;
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local/share"), "applications");
  const file = `${scheme}.desktop`;
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    "Name=Velto",
    "NoDisplay=true",
    `Exec=${command.map(quote).join(" ")} %u`,
    `MimeType=x-scheme-handler/${scheme};`,
  ];
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, file), `${lines.join("\n")}\n`);
  } catch {
    return false;
  }
  execFile("xdg-mime", ["default", file, `x-scheme-handler/${scheme}`], () => {});
  return true;
}

/**
 * Quotes an argument by the rules for launcher files: twice, with percent signs escaped, since they begin a
 * placeholder. Plain words stay unquoted, because `xdg-open` doesn't understand quotes where there is no desktop
 * environment.
 */
function quote(text: string): string {
  if (/^[\w./=:@+,-]+$/.test(text)) return text;
  const escaped = text.replace(/["`$\\]/g, "\\$&").replaceAll("\\", "\\\\");
  return `"${escaped.replaceAll("%", "%%")}"`;
}

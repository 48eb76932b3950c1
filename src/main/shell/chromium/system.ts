import { execFile, spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** Opens a link in the program that the system has for it; false when it has none. */
export function openLink(url: string): Promise<boolean> {
  const [program, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  return new Promise((resolve) => {
    const opener = spawn(program, [...args, url], { stdio: "ignore", detached: true });
    opener.once("error", () => resolve(false));
    // Some openers stay until the browser ends; one that found nothing ends at once.
    opener.once("exit", (code) => resolve(code === 0));
    setTimeout(() => resolve(true), 3000).unref();
    opener.unref();
  });
}

/** The engine can't keep a window above others; some X11 desktops have a tool that can, and without it nothing changes. */
export function keepAbove(title: string): void {
  if (process.platform !== "linux") return;
  execFile("wmctrl", ["-l"], (error, list) => {
    if (error) return;
    for (const line of list.split("\n").filter((each) => each.endsWith(` ${title}`)))
      execFile("wmctrl", ["-i", "-r", line.split(" ")[0] ?? "", "-b", "add,above,sticky"], () => {});
  });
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
 * By the rules for launcher files: quoted twice, and a percent sign would begin a placeholder. Plain words stay bare,
 * since `xdg-open` doesn't know quotes where there is no desktop environment.
 */
function quote(text: string): string {
  if (/^[\w./=:@+,-]+$/.test(text)) return text;
  const escaped = text.replace(/["`$\\]/g, "\\$&").replaceAll("\\", "\\\\");
  return `"${escaped.replaceAll("%", "%%")}"`;
}

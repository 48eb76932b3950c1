import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { ENGINE_ENVIRONMENT, ENGINE_SWITCHES } from "../../machine";
import { isRecord, parseJson } from "../../validation/record";
import { Connection } from "./connection";

interface EngineSettings {
  program: string;
  dataFolder: string;
  features: string[];
  headless: boolean;
  controllable: boolean;
  /** Further switches, for tests. */
  switches?: string[];
}

/** A test tool has a mouse even if the computer has none: pages offer calls only where there is one. */
const MOUSE = "primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4";

const HEADLESS = [
  "--headless=new",
  "--screen-info={1600x1000}",
  `--blink-settings=${MOUSE}`,
  // A fake microphone that beeps, since there is no call without a microphone.
  "--use-fake-device-for-media-stream",
];

/** A feature that sends passwords typed into sign-in pages to the engine's maker in encoded form. */
const LEAK_CHECK = "password_manager_leak_detection";

/** The user's own settings may change these later. */
const FIRST_PREFERENCES = {
  // Borrowers' data must not end up in the browser's own form memory.
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false, [LEAK_CHECK]: false },
  translate: { enabled: false },
  // Documents of a loan belong where the member wants them.
  download: { prompt_for_download: true },
};

export class Engine {
  readonly connection: Connection;
  readonly #process: ChildProcess;
  readonly #settings: EngineSettings;
  /** True when the engine crashed; false when the user or this program closed it. */
  readonly exited: Promise<boolean>;

  constructor(settings: EngineSettings) {
    this.#settings = settings;
    const profile = profileOf(settings);
    preparePreferences(join(profile, "Default", "Preferences"));
    forgetCopiedMarks(profile);
    rmSync(portFile(settings), { force: true });
    // In a process group of its own: Ctrl+C in a terminal must reach only this program, which then ends the engine in
    // order.
    this.#process = spawn(settings.program, switches(settings, profile), {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      detached: true,
      env: { ...process.env, ...ENGINE_ENVIRONMENT },
    });
    const [, , , output, input] = this.#process.stdio;
    this.connection = new Connection(output as Writable, input as Readable);
    this.exited = new Promise((resolve) => {
      this.#process.once("exit", (_code, signal) => resolve(signal !== null));
      this.#process.once("error", () => resolve(false));
    });
    void this.exited.then(() => this.connection.close());
  }

  /** The address for test tools. The engine writes it to a file before it takes commands. */
  debugAddress(): string | null {
    const file = portFile(this.#settings);
    if (!isControllable(this.#settings) || !existsSync(file)) return null;
    return `http://127.0.0.1:${readFileSync(file, "utf8").split("\n")[0]}`;
  }

  /** Closes the engine in order, because a killed engine loses fresh cookies. */
  async close(milliseconds = 5000): Promise<void> {
    const timer = setTimeout(() => this.#process.kill("SIGKILL"), milliseconds);
    await this.connection.browser.send("Browser.close").catch(() => {});
    await this.exited;
    clearTimeout(timer);
  }
}

/**
 * The engine marks its profile as in use. If a running program's folder was copied, these marks name the other
 * program's engine: this one would hand over to it and end.
 */
function forgetCopiedMarks(profile: string): void {
  const note = join(profile, "velto-place");
  const place = `${hostname()} ${profile}`;
  if (existsSync(note) && readFileSync(note, "utf8") === place) return;
  for (const mark of ["SingletonLock", "SingletonSocket", "SingletonCookie"])
    rmSync(join(profile, mark), { force: true });
  try {
    writeFileSync(note, place);
  } catch {
    // On a full disk this fails, and the next start does it again.
  }
}

function preparePreferences(file: string): void {
  const present = existsSync(file) ? parseJson(readFileSync(file, "utf8")) : undefined;
  if (isRecord(present) && isRecord(present.profile) && present.profile[LEAK_CHECK] === false) return;
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const profile = { ...(isRecord(present) && isRecord(present.profile) ? present.profile : {}), [LEAK_CHECK]: false };
  writeFileSync(file, JSON.stringify(isRecord(present) ? { ...present, profile } : FIRST_PREFERENCES));
}

/** Every user of this computer can reach that address, so it is opened only on request, and never with a display. */
const isControllable = ({ headless, controllable }: EngineSettings): boolean => headless && controllable;

const profileOf = (settings: EngineSettings): string => join(settings.dataFolder, "profile");
const portFile = (settings: EngineSettings): string => join(profileOf(settings), "DevToolsActivePort");

function switches(settings: EngineSettings, profile: string): string[] {
  const asRoot = process.getuid?.() === 0;
  return [
    "--remote-debugging-pipe",
    `--user-data-dir=${profile}`,
    "--no-first-run",
    "--no-default-browser-check",
    "--no-startup-window",
    "--hide-crash-restore-bubble",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-sync",
    "--password-store=basic",
    "--enable-unsafe-extension-debugging",
    "--deny-permission-prompts",
    "--autoplay-policy=no-user-gesture-required",
    // Without a network, calls between programs of this machine have no other address to meet at.
    "--allow-loopback-in-peer-connection",
    ...Object.entries(ENGINE_SWITCHES).map(([name, value]) => `--${name}=${value}`),
    ...(settings.features.length > 0 ? [`--enable-features=${settings.features.join(",")}`] : []),
    // The engine can't use its sandbox when it runs as root.
    ...(asRoot ? ["--no-sandbox"] : []),
    ...(settings.headless ? HEADLESS : []),
    ...(isControllable(settings) ? ["--remote-debugging-port=0"] : []),
    ...(settings.switches ?? []),
  ];
}

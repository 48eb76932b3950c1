import type { Kind, PermissionRule } from "../port";
import type { Addresses } from "./addresses";
import type { Session } from "./connection";
import type { ChromiumPage } from "./page";

/** The program's names for what a page may request, with the engine's. Everything else is refused by a switch. */
const PERMISSIONS: { name: string; permission: string; media?: string }[] = [
  { name: "microphone", permission: "media", media: "audio" },
  { name: "camera", permission: "media", media: "video" },
  { name: "speaker-selection", permission: "speaker-selection" },
  { name: "notifications", permission: "notifications" },
  { name: "clipboard-write", permission: "clipboard-sanitized-write" },
  { name: "clipboard-read", permission: "clipboard-read" },
];
const KINDS: Kind[] = ["app", "call", "audio"];

/** The engine doesn't ask while a page runs, so the rule's answers are given to it after each load. */
export class Permissions {
  rule: PermissionRule | null = null;
  readonly #browser: Session;
  readonly #addresses: Addresses;
  /** The hidden page is a frame in the helper's document, and the engine checks the permissions of both. */
  readonly #helper: string;

  constructor(browser: Session, addresses: Addresses, helper: string) {
    this.#browser = browser;
    this.#addresses = addresses;
    this.#helper = helper;
  }

  async refuseAll(): Promise<void> {
    this.rule = null;
    await Promise.all(KINDS.map((kind) => this.#set(kind, () => false)));
  }

  async apply(page: ChromiumPage): Promise<void> {
    const { rule } = this;
    await this.#set(
      page.settings.kind,
      (permission, media) => rule?.check(page, permission, media ? [media] : []) ?? false,
    );
  }

  async #set(kind: Kind, allowed: (permission: string, media?: string) => boolean): Promise<void> {
    const origins = [this.#addresses.origin(kind), ...(kind === "audio" ? [this.#helper] : [])];
    const commands = PERMISSIONS.flatMap(({ name, permission, media }) => {
      const setting = allowed(permission, media) ? "granted" : "denied";
      return origins.map((origin) =>
        this.#browser.send("Browser.setPermission", { permission: { name }, setting, origin }),
      );
    });
    await Promise.all(commands);
  }
}

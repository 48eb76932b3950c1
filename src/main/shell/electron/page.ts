import type { IpcMainEvent, IpcMainInvokeEvent, WebContents } from "electron";
import { Emitter } from "../emitter";
import type { Message, NavigationRule, Off, Page, PageEvents } from "../port";

export class ElectronPage extends Emitter<PageEvents> implements Page {
  readonly contents: WebContents;
  #rules = new Set<NavigationRule>();
  #discards = false;

  constructor(contents: WebContents) {
    super();
    this.contents = contents;
    contents.setWindowOpenHandler(({ url }) => {
      for (const rule of this.#rules) rule.refused(url, "new-window");
      return { action: "deny" };
    });
    const guard = (event: { url: string; isMainFrame: boolean; preventDefault: () => void }): void => {
      const rule = [...this.#rules].find((each) => !each.allow(event.url, event.isMainFrame));
      if (!rule) return;
      event.preventDefault();
      if (event.isMainFrame) rule.refused(event.url, "navigation");
    };
    contents.on("will-frame-navigate", guard);
    contents.on("will-redirect", guard);
    contents.on("render-process-gone", (_, { reason }) => this.emit("process-gone", reason));
    contents.on("did-fail-load", (_, code, description, _url, topLevel) => {
      if (topLevel) this.emit("load-failed", code, description);
    });
    contents.on("preload-error", (_, _path, error) => this.emit("bridge-failed", error));
    contents.on("unresponsive", () => this.emit("unresponsive"));
    contents.on("will-prevent-unload", (event) => {
      if (this.#discards) event.preventDefault();
      else
        this.emit("unsaved", () => {
          this.#discards = true;
          contents.reload();
        });
    });
    contents.on("did-navigate", () => (this.#discards = false));
    contents.once("destroyed", () => this.emit("destroyed"));
  }

  url(): string {
    return this.contents.isDestroyed() ? "" : this.contents.getURL();
  }
  gone(): boolean {
    return this.contents.isDestroyed() || this.contents.isCrashed();
  }
  load(url: string): Promise<void> {
    this.#discards = true;
    return this.contents.loadURL(url);
  }
  send(channel: string, payload?: unknown): void {
    if (!this.gone()) this.contents.mainFrame.send(channel, payload);
  }
  guard(rule: NavigationRule): Off {
    this.#rules.add(rule);
    return () => void this.#rules.delete(rule);
  }

  /** A frame counts as the main one only in the page's present process. */
  message({ senderFrame }: IpcMainEvent | IpcMainInvokeEvent): Message {
    if (!senderFrame || this.contents.isDestroyed()) return { page: this, frame: null };
    const { mainFrame } = this.contents;
    const main =
      senderFrame.parent === null &&
      senderFrame.processId === mainFrame.processId &&
      senderFrame.frameToken === mainFrame.frameToken;
    return { page: this, frame: { url: senderFrame.url, main } };
  }
}

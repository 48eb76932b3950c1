import type { BrowserWindow } from "electron";
import { Emitter } from "../emitter";
import type { Window, WindowEvents } from "../port";
import { ElectronPage } from "./page";

export class ElectronWindow extends Emitter<WindowEvents> implements Window {
  readonly page: ElectronPage;
  readonly window: BrowserWindow;
  #hides = false;

  constructor(window: BrowserWindow) {
    super();
    this.window = window;
    this.page = new ElectronPage(window.webContents);
    window.once("ready-to-show", () => this.emit("ready"));
    window.on("focus", () => this.emit("focus"));
    window.on("close", (event) => this.emit("close-request", () => event.preventDefault()));
    window.once("closed", () => this.emit("closed"));
    window.on("leave-full-screen", () => {
      if (this.#hides) window.hide();
      this.#hides = false;
    });
  }

  show(): void {
    this.#hides = false;
    if (this.window.isMinimized()) this.window.restore();
    this.window.show();
  }
  showInactive(): void {
    this.window.showInactive();
  }
  focus(): void {
    this.window.focus();
  }
  hide(): void {
    if (process.platform !== "darwin" || !this.window.isFullScreen()) return this.window.hide();
    // On a Mac hiding a full-screen window would leave a black screen.
    this.#hides = true;
    this.window.setFullScreen(false);
  }
  visible(): boolean {
    return !this.window.isDestroyed() && this.window.isVisible();
  }
  destroyed(): boolean {
    return this.window.isDestroyed();
  }
  destroy(): void {
    if (!this.window.isDestroyed()) this.window.destroy();
  }
}

import type { Kind } from "../port";

/**
 * Where every window opens, so that all is in place before its page loads. Nothing comes from there: an empty document
 * would only be one more to load and to leave.
 */
export const NOTHING = "/nothing";
/** Empty document for frames, which get a process of their own only with one. */
export const BLANK = "/blank";
/** Origin that the program sees; it names no port, since that may change from one start to the next. */
const OWN_ORIGIN = "http://velto.localhost";

/**
 * Windows that share storage and permissions share a host name. Chromium resolves every name below `localhost` to this
 * machine and treats it as secure.
 */
const HOSTS: Record<Kind, string> = {
  app: "app.localhost",
  "sign-in": "app.localhost",
  call: "call.localhost",
  audio: "audio.localhost",
};

/** Translates between the one page source that the program knows and the origins that the windows use. */
export class Addresses {
  readonly source: string;
  readonly #developmentPort: string | null;
  /** Port of this program's own server, known once it listens. */
  port = 0;

  constructor(development?: string) {
    this.source = development ? new URL(development).origin : OWN_ORIGIN;
    this.#developmentPort = development ? new URL(development).port || "80" : null;
  }

  /** Where a window's pages come from. */
  origin(kind: Kind): string {
    return `http://${HOSTS[kind]}:${this.#developmentPort ?? this.port}`;
  }
  /** A document of the shell itself, on the same site as the window's pages. */
  own(kind: Kind, path: string): string {
    return `http://${HOSTS[kind]}:${this.port}${path}`;
  }
  toWindow(url: string, kind: Kind): string {
    return swap(url, this.source, this.origin(kind));
  }
  toProgram(url: string, kind: Kind): string {
    return swap(url, this.origin(kind), this.source);
  }
}

function swap(url: string, from: string, to: string): string {
  return url === from || url.startsWith(`${from}/`) ? to + url.slice(from.length) : url;
}

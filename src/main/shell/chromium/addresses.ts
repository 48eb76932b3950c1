import type { Kind } from "../port";

/**
 * The address on which every window opens, so that everything is ready before its page loads. The server answers it
 * with no document, since an empty one would only have to be loaded and left again.
 */
export const NOTHING = "/nothing";
/** An empty document for frames, which need one to get a process of their own. */
export const BLANK = "/blank";
/** The origin that the program sees. It has no port, because the port may change between starts. */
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

import { existsSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { type CustomScheme, type Protocol, net } from "electron";
import { fileBelow } from "../file-below";

const SCHEME = "velto-app";
const HOST = "pages";

/** Pages from files would have no origin: no cookies, no workers, no frames of their own. */
export const PAGES_ORIGIN = `${SCHEME}://${HOST}`;

export const PAGES_SCHEME: CustomScheme = {
  scheme: SCHEME,
  privileges: { standard: true, secure: true, supportFetchAPI: true, stream: true, codeCache: true },
};

export function servePages(protocol: Protocol, folder: string): void {
  protocol.handle(SCHEME, (request) => {
    const { host, pathname } = new URL(request.url);
    const file = host === HOST ? fileBelow(folder, pathname) : null;
    // A missing page has to fail to load instead of showing an empty answer.
    return file && existsSync(file) ? net.fetch(pathToFileURL(file).href) : Response.error();
  });
}

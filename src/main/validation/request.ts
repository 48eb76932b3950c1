import { DesktopInputError } from "../errors";

/** A request that may leave with the member's session; its URL lies on the web origin. */
export interface ValidRequest {
  method: string;
  url: URL;
  body: string | undefined;
}

const PATH_CHARACTERS = /^[A-Za-z0-9\-._~!$&'()*+,;=:@%/]*$/;
const QUERY_CHARACTERS = /^[A-Za-z0-9\-._~!$&'()*+,;=:@%/?]*$/;

export const isPathText = (text: string) => PATH_CHARACTERS.test(text);
export const isQueryText = (text: string) => QUERY_CHARACTERS.test(text);

export function splitPath(path: string): { pathname: string; query: string; hasQuery: boolean } {
  const mark = path.indexOf("?");
  if (mark === -1) return { pathname: path, query: "", hasQuery: false };
  return { pathname: path.slice(0, mark), query: path.slice(mark + 1), hasQuery: true };
}

/** Fails with `message` unless the condition holds. */
export function ensure(condition: unknown, message: string): asserts condition {
  if (!condition) throw new DesktopInputError(message);
}

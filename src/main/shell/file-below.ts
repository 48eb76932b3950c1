import { join, normalize, sep } from "node:path";

/** Resolves an address's path to a file in a folder; null when the path leads out of that folder. */
export function fileBelow(folder: string, pathname: string): string | null {
  try {
    const file = normalize(join(folder, decodeURIComponent(pathname)));
    return file.startsWith(normalize(folder) + sep) ? file : null;
  } catch {
    return null;
  }
}

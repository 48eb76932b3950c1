import { join, normalize, sep } from "node:path";

/** The file that the path of an address names inside a folder; null when it leads out of it. */
export function fileBelow(folder: string, pathname: string): string | null {
  try {
    const file = normalize(join(folder, decodeURIComponent(pathname)));
    return file.startsWith(normalize(folder) + sep) ? file : null;
  } catch {
    return null;
  }
}

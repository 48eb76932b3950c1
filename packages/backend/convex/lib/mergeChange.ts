import { present } from "@velto/utils/present";

/**
 * What is stored, with what somebody changed or emptied of the fields that they saw. Two members may edit one record at
 * once, or one of them without a connection: what the other has changed since stays.
 */
export function mergeChange<Fields extends object>(stored: Fields, shown: Fields, next: Fields): Fields {
  // An emptied field may be missing from what comes.
  const names = Object.keys({ ...shown, ...next }) as (keyof Fields)[];
  const changed = names.filter((name) => JSON.stringify(next[name]) !== JSON.stringify(shown[name]));
  return present({ ...stored, ...Object.fromEntries(changed.map((name) => [name, next[name]])) });
}

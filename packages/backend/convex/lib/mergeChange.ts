/**
 * What is stored, with what somebody changed of the fields that they saw. Two members may edit one record at once, or one
 * of them without a connection: what the other has changed since stays.
 */
export function mergeChange<Fields extends object>(stored: Fields, shown: Fields, next: Fields): Fields {
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(shown[field as keyof Fields]);
  return { ...stored, ...Object.fromEntries(Object.entries(next).filter(isChanged)) };
}

/** When a newer value came from outside for the field that is being stored, while the member typed in it. */
let cameAt: number | undefined;

/** Only valid while the field's value is being stored: read it synchronously. */
export const newerValueCameAt = (): number | undefined => cameAt;

export function storeAfter<Result>(newerValue: number | undefined, store: () => Result): Result {
  cameAt = newerValue;
  try {
    return store();
  } finally {
    cameAt = undefined;
  }
}

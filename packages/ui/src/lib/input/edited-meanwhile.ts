/** When a newer value came for the field that is being stored, while somebody typed in it. */
let cameAt: number | undefined;

/** For whoever stores what a field hands over; ask at once. */
export const newerValueCameAt = (): number | undefined => cameAt;

export function storeAfter<Result>(newerValue: number | undefined, store: () => Result): Result {
  cameAt = newerValue;
  try {
    return store();
  } finally {
    cameAt = undefined;
  }
}

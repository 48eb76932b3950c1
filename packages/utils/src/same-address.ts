export interface AddressText {
  street?: string | undefined;
  unit?: string | undefined;
  city?: string | undefined;
  zip?: string | undefined;
}

const wordsOf = ({ street = "", unit = "" }: AddressText) =>
  `${street} ${unit}`
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

/** "St" for "Street", "Blvd" for "Boulevard", "N" for "North": the letters of the short one, in their order. */
function isShortFor(short: string, long: string): boolean {
  if (short === long) return true;
  if (/\d/.test(short + long) || short[0] !== long[0]) return false;
  if (long.length < 4) return short.length > 1 && long.startsWith(short);
  let found = 0;
  for (const letter of long) if (letter === short[found]) found++;
  return found === short.length;
}

/**
 * Whether the words of one text occur in the other in the same order. Words that only the longer one has, such as a
 * flat, are passed over.
 */
function isWithin(some: readonly string[], all: readonly string[]): boolean {
  let place = 0;
  return some.every((word) => {
    while (place < all.length && !isShortFor(word, all[place]!) && !isShortFor(all[place]!, word)) place++;
    return place++ < all.length;
  });
}

/**
 * Whether two people, or two systems, mean one home. House number and street have to agree, and the place: a suburb
 * goes by the name of its city, or by its ZIP code.
 */
export function isSameAddress(one: AddressText, other: AddressText): boolean {
  const [short, long] = [wordsOf(one), wordsOf(other)].toSorted((a, b) => a.length - b.length) as [string[], string[]];
  if (short.length < 2 || short[0] !== long[0] || !isWithin(short, long)) return false;
  const places = [
    [one.zip?.slice(0, 5), other.zip?.slice(0, 5)],
    [one.city?.trim().toLowerCase(), other.city?.trim().toLowerCase()],
  ].filter(([here, there]) => here && there);
  return places.length === 0 || places.some(([here, there]) => here === there);
}

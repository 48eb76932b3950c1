import { zipCode5 } from "./zip-code";

export interface AddressText {
  street?: string | undefined;
  unit?: string | undefined;
  city?: string | undefined;
  state?: string | undefined;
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

const DIRECTIONS = ["n", "s", "e", "w", "ne", "nw", "se", "sw", "north", "south", "east", "west"];

/** Number, direction and name of a street: "1173 N Heron Ct" has 1173, "n" and "heron". */
function streetParts({ street = "" }: AddressText) {
  const [number = "", ...words] = wordsOf({ street });
  if (!/^\d/.test(number)) return {};
  const direction = words.length > 1 && DIRECTIONS.includes(words[0]!) ? words.shift() : undefined;
  return { number: String(Number.parseInt(number)), direction, name: words[0] };
}

const beginsAlike = (one: string, other: string) =>
  one.slice(0, 3) === other.slice(0, 3) || isShortFor(one, other) || isShortFor(other, one);

/** A slip of the keyboard: two letters in the wrong order, or one wrong letter in a longer name. */
function isSlip(one: string, other: string): boolean {
  if (one.length !== other.length || one[0] !== other[0] || /\d/.test(one + other)) return false;
  const [first = 0, second, ...more] = Array.from(one, (_, index) => index).filter(
    (index) => one[index] !== other[index],
  );
  if (second === undefined) return one.length > 4;
  return more.length === 0 && one[first] === other[second] && one[second] === other[first];
}

/**
 * Whether an address means another house, and not the same one in another spelling: by its number, the first letters of
 * the street, ZIP code or state. A part that either of them lacks tells nothing.
 */
export function isOtherHouse(one: AddressText, other: AddressText): boolean {
  const [here, there] = [streetParts(one), streetParts(other)];
  const differs = (a: string | undefined, b: string | undefined, isSame = (x: string, y: string) => x === y) =>
    Boolean(a && b) && !isSame(a!, b!);
  return (
    differs(here.number, there.number) ||
    differs(here.name, there.name, (a, b) => beginsAlike(a, b) || isSlip(a, b)) ||
    differs(here.direction, there.direction, beginsAlike) ||
    differs(zipCode5(one.zip ?? ""), zipCode5(other.zip ?? "")) ||
    differs(one.state?.toLowerCase(), other.state?.toLowerCase())
  );
}

const UNIT = /#|\b(?:apt|apartment|unit|ste|suite)\b/i;

/** "4b" for "Apt 4-B" and "# 4 B". */
function unitOf({ street = "", unit = "" }: AddressText): string | undefined {
  const [, ...units] = `${street}#${unit}`.split(UNIT);
  const [, first = ""] = /^\W*([a-z]?\W*\d*\W*[a-z]?)\b/i.exec(units.join(" ")) ?? [];
  return first.replaceAll(/\W/g, "").toLowerCase() || undefined;
}

/** The same for homes: two flats of one building are two. */
export function isOtherHome(one: AddressText, other: AddressText): boolean {
  const [here, there] = [unitOf(one), unitOf(other)];
  return isOtherHouse(one, other) || (here !== undefined && there !== undefined && here !== there);
}

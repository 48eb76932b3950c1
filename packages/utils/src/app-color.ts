export const APP_COLOR = [
  "green",
  "gray",
  "blue",
  "light blue",
  "pink",
  "red",
  "gold",
  "orange",
  "yellow",
  "purple",
] as const;

export type AppColor = (typeof APP_COLOR)[number];

/** Stands in for a record without an identifier, so that all of them share one colour. */
const SUPPORT_ADDRESS = "support@veltoos.com";

/** Index into `APP_COLOR`: the same identifier has the same colour on every screen, and nothing is stored. */
export function getLiveblocksColor(id: string = SUPPORT_ADDRESS): number {
  let sum = 0;
  for (const character of id) sum += character.codePointAt(0) ?? 0;
  return sum % APP_COLOR.length;
}

interface KnownPerson {
  email?: string | undefined;
  phone?: string | undefined;
  id?: string | undefined;
}

/** The key under which every screen recognises a person outside the company, however little it knows of them. */
export const personKey = ({ email = "", phone = "", id = "" }: KnownPerson): string =>
  email.trim().toLowerCase() || phone || id;

/** For members who may see a person's colour, but not the address that it comes from. */
export const keyOfSameColor = (id: string): string => String.fromCodePoint(100 + getLiveblocksColor(id));

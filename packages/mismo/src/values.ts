import { TEXT, type XmlRecord, type XmlValue } from "./xml";

// Nothing here fails on what is missing: a chain of look-ups through absent elements ends in an absent fact. Where a file
// repeats an element that is expected once, the first one counts.

const EMPTY: XmlRecord = Object.freeze(Object.create(null));
/** The standard knows no dollar signs and no commas; systems that print their screens into a file write them. */
const DECIMAL = /^[+-]?(?:\d+\.?\d*|\d{1,3}(?:,\d{3})+(?:\.\d*)?|\.\d+)$/;

type Value = XmlValue | undefined;

/** The elements of one name in document order. */
export function asXmlArray(value: Value): XmlValue[] {
  if (value === undefined) return [];
  return Array.isArray(value) ? value : [value];
}

/** Without making a list for it: this runs for each fact of a file. */
const firstOf = (value: Value): Value => (Array.isArray(value) ? value[0] : value);

export function asXmlRecord(value: Value): XmlRecord {
  const first = firstOf(value);
  return isRecord(first) ? first : EMPTY;
}

function isRecord(value: Value): value is XmlRecord {
  return typeof value === "object" && !Array.isArray(value);
}

/** Also the text of an element that carries attributes. An empty element holds no fact. */
export function xmlString(value: Value): string | undefined {
  const first = firstOf(value);
  const text = isRecord(first) ? first[TEXT] : first;
  return typeof text === "string" && text !== "" ? text : undefined;
}

/** The day alone: some systems add a time or a zone, and by neither may a date of birth move. */
export const xmlDate = (value: Value): string | undefined =>
  xmlString(value)?.replace(/^(\d{4}-\d\d-\d\d)(?:T.*|Z|[+-]\d\d:\d\d)$/, "$1");

export function xmlNumber(value: Value): number | undefined {
  const text = xmlString(value)?.replace(/^([+-]?)\$\s*/, "$1");
  return text !== undefined && DECIMAL.test(text) ? Number(text.replaceAll(",", "")) : undefined;
}

export function xmlBoolean(value: Value): boolean | undefined {
  const text = xmlString(value)?.toLowerCase();
  return text === "true" || text === "1" ? true : text === "false" || text === "0" ? false : undefined;
}

/** For the few answers that the standard keeps as a choice of words. */
export function xmlYesNoBoolean(value: Value): boolean | undefined {
  switch (xmlString(value)) {
    case "Y":
    case "Yes":
      return true;
    case "N":
    case "No":
      return false;
    default:
      return xmlBoolean(value);
  }
}

/** What a lender or agency adds to an element, named after it: LOAN_DETAIL has its LOAN_DETAIL_EXTENSION. */
export function xmlExtension(element: Value, name: string): XmlRecord {
  return xmlPath(element, "EXTENSION", "OTHER", name);
}

/** The record at the end of a path of single elements. */
export function xmlPath(element: Value, ...names: string[]): XmlRecord {
  return names.reduce((record, name) => asXmlRecord(record[name]), asXmlRecord(element));
}

/** The records of a container such as PARTIES, which holds PARTY elements. Those without any content are left out. */
export function xmlItems(container: Value, name: string): XmlRecord[] {
  return asXmlArray(asXmlRecord(container)[name]).filter(isRecord);
}

/** One fact of each element, without the elements that lack it. */
export function factsOf<Element, Fact>(
  elements: readonly Element[],
  read: (element: Element) => Fact | undefined,
): Fact[] {
  return elements.flatMap((element) => read(element) ?? []);
}

/** Absent when the element is. An empty element gives a group whose facts are all absent. */
export function whenPresent<Group>(element: Value, read: (record: XmlRecord) => Group): Group | undefined {
  return element === undefined ? undefined : read(asXmlRecord(element));
}

/** Absent as well when the element holds nothing. */
export function whenNonEmpty<Group>(element: Value, read: (record: XmlRecord) => Group): Group | undefined {
  const record = asXmlRecord(element);
  return record === EMPTY ? undefined : read(record);
}

/** What the elements of a name come to, however deep they stand: systems differ in where they put a total. */
export function sumBelow(element: Value, name: string): number | undefined {
  if (Array.isArray(element)) return sumOf(element.map((item) => sumBelow(item, name)));
  if (!isRecord(element)) return undefined;
  return sumOf(
    Object.entries(element).map(([key, value]) =>
      key === name ? sumOf(asXmlArray(value).map(xmlNumber)) : sumBelow(value, name),
    ),
  );
}

/** The elements of a name, wherever they stand. */
export function recordsBelow(element: Value, name: string): XmlRecord[] {
  if (Array.isArray(element)) return element.flatMap((item) => recordsBelow(item, name));
  if (!isRecord(element)) return [];
  return Object.entries(element).flatMap(([key, value]) =>
    key === name ? asXmlArray(value).filter(isRecord) : recordsBelow(value, name),
  );
}

function sumOf(numbers: readonly (number | undefined)[]): number | undefined {
  const known = numbers.filter((number) => number !== undefined);
  return known.length > 0 ? known.reduce((sum, number) => sum + number, 0) : undefined;
}

/** The standard's word in the workspace's own; absent for every other one. */
export function mapped<Code>(value: string | undefined, codes: Readonly<Record<string, Code>>): Code | undefined {
  return value !== undefined && Object.hasOwn(codes, value) ? codes[value] : undefined;
}

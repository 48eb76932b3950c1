/**
 * A parsed document. Names are local ones, without their prefixes. An element with attributes or children is a record
 * that holds both; any other element is its text. Elements of one name under one parent are a list in document order.
 */
export type XmlValue = string | XmlRecord | XmlValue[];
export interface XmlRecord {
  [name: string]: XmlValue | undefined;
}

/** The key for the text of an element that also has attributes or children. */
export const TEXT = "#text";

export class XmlSyntaxError extends Error {
  override name = "XmlSyntaxError";
  /** Counted from 1. */
  readonly line: number;

  constructor(text: string, position: number) {
    const line = text.slice(0, position).split("\n").length;
    super(`The XML is not well-formed on line ${line}.`);
    this.line = line;
  }
}

const NAME = "[A-Za-z_:\\u00C0-\\uFFFF][\\w:.\\u00B7-\\uFFFF-]*";
const TAG_NAME = new RegExp(NAME, "y");
const ATTRIBUTE = new RegExp(`\\s+(${NAME})\\s*=\\s*(?:"([^"<]*)"|'([^'<]*)')`, "y");
const TAG_END = /\s*\/?>/y;
const CLOSING_TAG_END = /\s*>/y;
const REFERENCE = /&(?:#(\d{1,7})|#x([\da-fA-F]{1,6})|(\w+))?(;?)/g;
/** A document type that only names a file, which isn't opened. */
const DOCTYPE = /<!DOCTYPE\s[^<>[\]]*>/y;
const ENTITIES = new Map(Object.entries({ amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }));
// oxlint-disable-next-line no-control-regex
const CONTROL_CHARACTER = /[\0-\x08\x0B\x0C\x0E-\x1F]/;
/** Far more than loan files need, and few enough for functions that call themselves for each level. */
const DEEPEST = 100;

interface OpenElement {
  name: string;
  /** Absent while only text was found. */
  record: XmlRecord | undefined;
  text: string;
}

// Loan files reach several megabytes, and both the page and the transaction that stores the loan have to read them within
// a fraction of a second. One pass that keeps nothing but the records takes a fifth of the time of the general parsers.
// It refuses declarations inside a document type: only those can blow up a small file by its entities.
class XmlReader {
  private position = 0;
  private readonly document: OpenElement = { name: "", record: newRecord(), text: "" };
  private readonly open: OpenElement[] = [this.document];
  private readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  read(): XmlRecord {
    const control = this.text.search(CONTROL_CHARACTER);
    if (control >= 0) this.fail(control);
    if (this.text.startsWith("\uFEFF")) this.position = 1;
    this.readDeclaration();
    for (;;) {
      const tag = this.text.indexOf("<", this.position);
      const end = tag < 0 ? this.text.length : tag;
      if (end > this.position) this.addText(this.decode(this.text.slice(this.position, end), this.position));
      if (tag < 0) break;
      this.position = tag;
      this.readMarkup();
    }
    const { record = newRecord() } = this.document;
    if (this.open.length > 1 || !Object.keys(record).some((name) => name !== "?xml")) this.fail(this.text.length);
    return record;
  }

  private fail(position = this.position): never {
    throw new XmlSyntaxError(this.text, position);
  }

  private get current(): OpenElement {
    return this.open[this.open.length - 1]!;
  }

  private readDeclaration(): void {
    if (!/^<\?xml\s/.test(this.text.slice(this.position, this.position + 6))) return;
    this.position += "<?xml".length;
    this.document.record!["?xml"] = this.readAttributes();
    this.position = this.after("?>", this.position);
  }

  private readMarkup(): void {
    const { text, position } = this;
    switch (text.charCodeAt(position + 1)) {
      case 0x2f: // "/"
        this.readClosingTag();
        return;
      case 0x3f: // "?"
        this.position = this.after("?>", position + 2);
        return;
      case 0x21: // "!"
        if (text.startsWith("<!--", position)) this.position = this.after("-->", position + 4);
        else if (this.current === this.document && this.skip(DOCTYPE)) return;
        else if (text.startsWith("<![CDATA[", position)) {
          this.position = this.after("]]>", position + 9);
          this.addText(text.slice(position + 9, this.position - 3));
        } else this.fail();
        return;
      default:
        this.readOpeningTag();
    }
  }

  private after(mark: string, from: number): number {
    const found = this.text.indexOf(mark, from);
    return found < 0 ? this.fail() : found + mark.length;
  }

  /** Moves behind what the pattern finds here. */
  private skip(pattern: RegExp): boolean {
    pattern.lastIndex = this.position;
    const found = pattern.test(this.text);
    if (found) this.position = pattern.lastIndex;
    return found;
  }

  private skipMark(mark: string): boolean {
    const found = this.text[this.position] === mark;
    if (found) this.position++;
    return found;
  }

  private readOpeningTag(): void {
    const { text } = this;
    const start = this.position++;
    if (!this.skip(TAG_NAME)) this.fail(start);
    const name = text.slice(start + 1, this.position);
    let record: XmlRecord | undefined;
    if (this.skipMark(">")) {
      if (this.readLeaf(name)) return;
    } else {
      record = this.readAttributes();
      if (!this.skip(TAG_END)) this.fail(start);
      if (text[this.position - 2] === "/") {
        this.put(name, record ?? "");
        return;
      }
    }
    if (this.open.push({ name, record, text: "" }) > DEEPEST) this.fail(start);
  }

  /** Most elements hold a short text and nothing else. */
  private readLeaf(name: string): boolean {
    const { text, position } = this;
    const end = text.indexOf("<", position);
    const nameEnd = end + 2 + name.length;
    if (end < 0 || text[end + 1] !== "/" || text[nameEnd] !== ">" || !text.startsWith(name, end + 2)) return false;
    this.put(name, this.decode(text.slice(position, end), position).trim());
    this.position = nameEnd + 1;
    return true;
  }

  private readClosingTag(): void {
    const start = this.position;
    const element = this.current;
    if (element === this.document || !this.text.startsWith(element.name, start + 2)) this.fail();
    this.position += 2 + element.name.length;
    if (!this.skipMark(">") && !this.skip(CLOSING_TAG_END)) this.fail(start);
    this.open.pop();
    this.add(element);
  }

  /** Nothing when there are none. Namespace declarations don't count. */
  private readAttributes(): XmlRecord | undefined {
    let record: XmlRecord | undefined;
    const names = new Set<string>();
    ATTRIBUTE.lastIndex = this.position;
    for (let found = ATTRIBUTE.exec(this.text); found; found = ATTRIBUTE.exec(this.text)) {
      const [, name = "", inDouble, inSingle] = found;
      if (names.has(name)) this.fail();
      names.add(name);
      const value = this.decode(inDouble ?? inSingle ?? "", this.position);
      this.position = ATTRIBUTE.lastIndex;
      if (name === "xmlns" || name.startsWith("xmlns:")) continue;
      record ??= newRecord();
      record[localName(name)] = value;
    }
    return record;
  }

  private addText(text: string): void {
    const start = text.search(/\S/);
    if (this.current !== this.document) {
      // Most elements hold only the line breaks between their children.
      if (start >= 0 || this.current.text) this.current.text += text;
    } else if (start >= 0) this.fail(this.position + start);
  }

  private add({ name, record, text }: OpenElement): void {
    const trimmed = text.trim();
    if (record && trimmed) record[TEXT] = trimmed;
    this.put(name, record ?? trimmed);
  }

  private put(name: string, value: string | XmlRecord): void {
    const parent = (this.current.record ??= newRecord());
    const key = localName(name);
    const earlier = parent[key];
    if (earlier === undefined) parent[key] = value;
    else if (Array.isArray(earlier)) earlier.push(value);
    else parent[key] = [earlier, value];
  }

  private decode(raw: string, start: number): string {
    if (!raw.includes("&")) return raw;
    return raw.replace(
      REFERENCE,
      (_match, decimal?: string, hex?: string, name?: string, close?: string, offset = 0) => {
        const character = name === undefined ? characterOf(decimal ?? hex, decimal ? 10 : 16) : ENTITIES.get(name);
        return close && character !== undefined ? character : this.fail(start + offset);
      },
    );
  }
}

/** Half a pair of surrogates is no character: what stores the text would refuse it. */
function characterOf(digits: string | undefined, radix: number): string | undefined {
  const code = Number.parseInt(digits ?? "", radix);
  const isText = code >= 0x20 || code === 0x09 || code === 0x0a || code === 0x0d;
  const isCharacter = isText && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
  return isCharacter ? String.fromCodePoint(code) : undefined;
}

/**
 * Inherits nothing, so that an element called "constructor" or "__proto__" is one like any other. Engines read and write
 * the objects of a class faster than those of `Object.create(null)`.
 */
const BareRecord = function () {} as unknown as new () => XmlRecord;
BareRecord.prototype = Object.create(null);

function newRecord(): XmlRecord {
  return new BareRecord();
}

function localName(name: string): string {
  const colon = name.indexOf(":");
  return colon < 0 ? name : name.slice(colon + 1);
}

/** Throws `XmlSyntaxError`. Several top-level elements are left to the caller to judge. */
export function parseXml(text: string): XmlRecord {
  return new XmlReader(text).read();
}

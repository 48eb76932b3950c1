import { bytesFromBase64 } from "@velto/utils/base64";
import { LOCALE } from "@velto/utils/locale";

// Papers run to many megabytes: patterns that repeat a group over all of them end in an overflow, a search for what
// doesn't belong there never does.
const isBase64Text = (text: string) => !/[^A-Za-z0-9+/=\s]/.test(text);
const withoutSpace = (text: string) => text.replaceAll(/\s+/g, "");
const isBase64 = (text: string) => text.length % 4 === 0 && !/[^A-Za-z0-9+/]/.test(text.replace(/={1,2}$/, ""));

/** Some agencies send their XML as one block of Base64. Whatever isn't that stays as it came. */
export function readableXml(text: string): string {
  if (!isBase64Text(text)) return text;
  try {
    const decoded = new TextDecoder("utf-8", { fatal: true }).decode(bytesFromBase64(withoutSpace(text)));
    return decoded.trimStart().startsWith("<") ? decoded : text;
  } catch {
    return text;
  }
}

const SHORTENED_FROM = 512;
const SHOWN = 64;
const CDATA = "![CDATA[";
const CDATA_END = "]]>";

function shortened(content: string): string {
  if (content.length < SHORTENED_FROM) return content;
  const packed = withoutSpace(content);
  if (packed.length < SHORTENED_FROM || !isBase64(packed)) return content;
  return `${packed.slice(0, SHOWN)}… [Base64 truncated: ${packed.length.toLocaleString(LOCALE)} characters]`;
}

/** Documents and pictures inside the XML would fill thousands of unreadable lines. */
export const shortenedXml = (text: string): string =>
  text
    .split("<")
    .map((piece) => {
      if (piece.length < SHORTENED_FROM) return piece;
      if (piece.startsWith(CDATA) && piece.endsWith(CDATA_END))
        return CDATA + shortened(piece.slice(CDATA.length, -CDATA_END.length)) + CDATA_END;
      const start = piece.lastIndexOf(">") + 1;
      return start === 0 ? piece : piece.slice(0, start) + shortened(piece.slice(start));
    })
    .join("<");

/** Makes a page from outside harmless: it runs no scripts, and can't report that it was opened. */
export function powerlessPage(type: string, text: string): string {
  const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";
  const content = type === "html" ? text : `<pre>${text.replaceAll("&", "&amp;").replaceAll("<", "&lt;")}</pre>`;
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}">${content}`;
}

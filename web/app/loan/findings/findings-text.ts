const BASE64_TEXT = /^[A-Za-z0-9+/=\s]+$/;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;
const withoutSpace = (text: string) => text.replaceAll(/\s+/g, "");

/** Some agencies send their XML as one block of Base64. Whatever isn't that stays as it came. */
export function readableXml(text: string): string {
  if (!BASE64_TEXT.test(text)) return text;
  try {
    const bytes = Uint8Array.from(atob(withoutSpace(text)), (character) => character.charCodeAt(0));
    const decoded = new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    return decoded.trimStart().startsWith("<") ? decoded : text;
  } catch {
    return text;
  }
}

const SHORTENED_FROM = 512;
const SHOWN = 64;
const LONG_RUN = /(>(?:<!\[CDATA\[)?)([A-Za-z0-9+/=\s]{512,})(?=(?:\]\]>)?<)/g;

/** Papers and pictures inside of XML would fill thousands of lines that nobody reads. */
export const shortenedXml = (text: string): string =>
  text.replaceAll(LONG_RUN, (run: string, before: string, content: string) => {
    const packed = withoutSpace(content);
    if (packed.length < SHORTENED_FROM || packed.length % 4 !== 0 || !BASE64.test(packed)) return run;
    return `${before}${packed.slice(0, SHOWN)}… [Base64 truncated: ${packed.length.toLocaleString()} characters]`;
  });

/** A page from outside may only be read: it runs nothing, and tells nobody that somebody reads it. */
export function powerlessPage(type: string, text: string): string {
  const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";
  const content = type === "html" ? text : `<pre>${text.replaceAll("&", "&amp;").replaceAll("<", "&lt;")}</pre>`;
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}">${content}`;
}

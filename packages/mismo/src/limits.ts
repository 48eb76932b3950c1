/**
 * Characters of the longest application that is read. Real ones stay below 1 MB; a longer text is no application, or
 * meant to keep the program busy. All other members wait while the backend reads a file.
 */
export const LONGEST_FILE = 5_000_000;

/** Bytes of the longest file, with the papers in it. */
export const LARGEST_UPLOAD = 100_000_000;

const LONGEST_FACT = 10_000;

/** Some systems put appraisals and signed papers into the file, each as one long text. They hold no fact that is read. */
export function withoutPapers(xml: string): string {
  if (xml.length <= LONGEST_FILE) return xml;
  const parts = xml.split("<").map((part) => {
    const isQuoted = part.startsWith("![CDATA[");
    const start = isQuoted ? "![CDATA[".length : part.indexOf(">") + 1;
    const end = isQuoted ? part.indexOf("]]>") : part.length;
    return end - start > LONGEST_FACT ? part.slice(0, start) + part.slice(end) : part;
  });
  return parts.join("<");
}

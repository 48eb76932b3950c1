export const ensurePdfExtension = (name: string) => (/\.pdf$/i.test(name) ? name : `${name}.pdf`);

/** The name to save a document under: the one it was given, else the last part of its address. */
export function getPdfDownloadFileName(fileName: string | undefined, src: string): string {
  const given = fileName?.trim();
  if (given) return ensurePdfExtension(given);
  const path = src.split(/[?#]/, 1)[0] ?? "";
  const segment = path.slice(path.lastIndexOf("/") + 1);
  return segment ? ensurePdfExtension(decoded(segment)) : "document.pdf";
}

export const getRotatedPdfDownloadFileName = (name: string) => name.replace(/\.pdf$/i, "-rotated.pdf");

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

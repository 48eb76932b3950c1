import { ignore, type PdfAnnotationObject, type PdfEngine } from "@embedpdf/models";

interface File {
  content: ArrayBuffer;
  password: string | undefined;
}

/**
 * The file with one's own marks added. It is opened anew for that: in the one on screen the engine has written down how it
 * draws the marks that came with it, as it does with each that it opens by its address.
 */
export async function copyWithMarks(
  engine: PdfEngine,
  { content, password }: File,
  marks: PdfAnnotationObject[],
): Promise<ArrayBuffer> {
  // As the kit opens them: marks of a page that lies on its side are measured as it is stored.
  const options = { normalizeRotation: true, ...(password !== undefined && { password }) };
  const copy = await engine.openDocumentBuffer({ id: crypto.randomUUID(), content }, options).toPromise();
  try {
    for (const mark of marks) await engine.createPageAnnotation(copy, copy.pages[mark.pageIndex]!, mark).toPromise();
    return await engine.saveAsCopy(copy).toPromise();
  } finally {
    engine.closeDocument(copy).wait(ignore, ignore);
  }
}

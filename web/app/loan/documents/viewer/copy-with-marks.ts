import { ignore, type PdfAnnotationObject, type PdfEngine } from "@embedpdf/models";

interface File {
  content: ArrayBuffer;
  password: string | undefined;
}

/**
 * The file with the member's own marks added. It is opened anew for that: into the copy on screen, the engine has
 * written how it draws the marks that came with the file.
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

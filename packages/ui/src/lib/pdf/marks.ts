import {
  CompoundTask,
  ignore,
  type PdfAnnotationObject,
  PdfAnnotationSubtype,
  type PdfDocumentObject,
  type PdfEngine,
  PdfErrorCode,
  type PdfErrorReason,
  type PdfPageSearchProgress,
  PDF_FORM_FIELD_TYPE,
  PdfTaskHelper,
  type PdfWidgetAnnoField,
  type SearchAllPagesResult,
  type SearchResult,
  Task,
  TaskSequence,
} from "@embedpdf/models";

/** Each becomes a control of its own. No table of contents has more, and with some thousands the window stands still. */
export const MOST_LINKS = 500;

/** What the kit has to know of a page's marks: all others are part of its picture, and the kit would draw them anew. */
const forKit = (marks: PdfAnnotationObject[]) =>
  marks.filter(({ type }) => type === PdfAnnotationSubtype.LINK).slice(0, MOST_LINKS);

/** Typed notes may leave it to others how they look. Of all marks the engine draws only these not, or not always. */
const isUndrawn = ({ type, appearanceModes }: PdfAnnotationObject) =>
  type === PdfAnnotationSubtype.FREETEXT && !appearanceModes;

function filledIn(field: PdfWidgetAnnoField): string {
  if (field.type === PDF_FORM_FIELD_TYPE.TEXTFIELD) return field.value;
  if (field.type !== PDF_FORM_FIELD_TYPE.COMBOBOX && field.type !== PDF_FORM_FIELD_TYPE.LISTBOX) return "";
  const chosen = field.options.filter(({ isSelected }) => isSelected);
  return chosen.length > 0 ? chosen.map(({ label }) => label).join(" ") : field.value;
}

function textOf(mark: PdfAnnotationObject): string {
  if (mark.flags?.some((flag) => flag === "hidden" || flag === "noView")) return "";
  if (mark.type === PdfAnnotationSubtype.WIDGET) return filledIn(mark.field);
  return mark.type === PdfAnnotationSubtype.FREETEXT ? (mark.contents ?? "") : "";
}

/** As the engine reads a page's text: an address may go on in the next line. */
const inOneLine = (text: string) => text.replaceAll(/\s+/g, " ");

function findIn(mark: PdfAnnotationObject, query: string): SearchResult[] {
  const text = inOneLine(textOf(mark));
  const wanted = inOneLine(query);
  const at = text.toLowerCase().indexOf(wanted.toLowerCase());
  if (at < 0) return [];
  const end = at + wanted.length;
  const around = { before: text.slice(0, at), match: text.slice(at, end), after: text.slice(end) };
  const context = { ...around, truncatedLeft: false, truncatedRight: false };
  return [{ pageIndex: mark.pageIndex, charIndex: at, charCount: wanted.length, rects: [mark.rect], context }];
}

/**
 * Marks, filled-in fields and notes that came with a file look as they were sent, and the fields and notes are found like
 * its text. `drawnOn` gives what was drawn on a document here and isn't in the file.
 */
export function respectMarks(engine: PdfEngine, drawnOn: (documentId: string) => PdfAnnotationObject[]): PdfEngine {
  const read = engine.getAllAnnotations.bind(engine);
  const searchText = engine.searchAllPages.bind(engine);
  const openUrl = engine.openDocumentUrl.bind(engine);
  type Marks = Record<number, PdfAnnotationObject[]>;
  /** Read once: they never change here, and where there are thousands it takes seconds. */
  const known = new WeakMap<PdfDocumentObject, ReturnType<typeof read>>();
  const readAll = (document: PdfDocumentObject) => {
    const reading = known.get(document) ?? read(document);
    known.set(document, reading);
    return reading;
  };
  return Object.assign(engine, {
    openDocumentUrl: (file, options) => {
      const opening = new Task<PdfDocumentObject, PdfErrorReason>();
      const steps = new TaskSequence(opening);
      const open = async () => {
        // The kit asks for that, but not when it opens a locked file with its password: pages on their side then stood upside down.
        const document = await steps.run(() => openUrl(file, { ...options, normalizeRotation: true }));
        if (document.pageCount === 0) {
          // Damaged ones open, too, and have nothing to show.
          engine.closeDocument(document).wait(ignore, ignore);
          throw new Error("The document has no pages.");
        }
        // A file whose marks can't be read still has its pages.
        const marks = await steps.run(() => readAll(document)).catch((): Marks => ({}));
        for (const note of Object.values(marks).flat().filter(isUndrawn))
          await steps
            .run(() => engine.updatePageAnnotation(document, document.pages[note.pageIndex]!, note))
            .catch(ignore);
        opening.resolve(document);
      };
      steps.execute(open, (error) => ({ code: PdfErrorCode.Unknown, message: String(error) }));
      return opening;
    },
    getAllAnnotations: (document) =>
      CompoundTask.gatherFrom([readAll(document)], {
        aggregate: ([marks]: Marks[]) =>
          Object.fromEntries(Object.entries(marks!).map(([page, each]) => [page, forKit(each)])),
      }),
    // Only of those that the kit draws, and they have none.
    renderPageAnnotations: () => PdfTaskHelper.resolve({}),
    searchAllPages: (document, wanted, options) => {
      const both = new CompoundTask<SearchAllPagesResult, PdfErrorReason, PdfPageSearchProgress>({
        aggregate: (answers) => {
          const [text, marks] = answers as [SearchAllPagesResult, Marks];
          const written = [...Object.values(marks).flat(), ...drawnOn(document.id)];
          const hits = [...text.results, ...written.flatMap((mark) => findIn(mark, wanted))];
          return { results: hits.toSorted((a, b) => a.pageIndex - b.pageIndex), total: hits.length };
        },
      });
      const text = searchText(document, wanted, options);
      text.onProgress((found) => both.progress(found));
      return both.addChild(text, 0).addChild(readAll(document), 1).finalize();
    },
  } satisfies Partial<PdfEngine>);
}

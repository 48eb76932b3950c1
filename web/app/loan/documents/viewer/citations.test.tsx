import { turnShare } from "@velto/ui/lib/pdf/rotation";
import { loadSharedPdfEngine } from "@velto/ui/lib/pdf/engine";
import { expect, test } from "vitest";
import { drawPapers, PAPER_KINDS } from "../../../../../packages/backend/convex/partners/samplePapers";
import { SAMPLE_FACTS } from "../../../../../packages/backend/convex/partners/sampleReader";

test.each([false, true])("each fact's box lies on its words (pages stored on their side: %s)", async (turned) => {
  const facts = { ...SAMPLE_FACTS, borrower: "Łukasz Dvořák", turned, sheets: 3 };
  const { bytes, parts } = await drawPapers(PAPER_KINDS.map((kind) => ({ kind, facts })));
  const engine = await loadSharedPdfEngine();
  const id = `papers-${turned}`;
  const pdf = await engine.openDocumentBuffer({ id, content: bytes.buffer }, { normalizeRotation: true }).toPromise();
  const misplaced: string[] = [];
  for (const { key, citations } of parts.flatMap(({ fields }) => fields)) {
    const { page = 0, normalizedPolygon: [from, , to] = [], referenceText = "" } = citations[0] ?? {};
    const { results } = await engine.searchAllPages(pdf, referenceText).toPromise();
    const { size, rotation } = pdf.pages[page - 1]!;
    const middles = results
      .filter(({ pageIndex }) => pageIndex === page - 1)
      .flatMap(({ rects }) => rects)
      .map(({ origin, size: { width, height } }) =>
        turnShare({ x: (origin.x + width / 2) / size.width, y: (origin.y + height / 2) / size.height }, rotation),
      );
    const isIn = ({ x, y }: { x: number; y: number }) => x > from!.x && x < to!.x && y > from!.y && y < to!.y;
    if (!middles.some(isIn)) misplaced.push(`${key}: ${referenceText}`);
  }
  await engine.closeDocument(pdf).toPromise();
  expect(misplaced).toEqual([]);
});

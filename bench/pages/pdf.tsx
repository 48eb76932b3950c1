import "@velto/ui/styles.css";
import { createRoot } from "react-dom/client";
import { drawSample } from "../../src/gallery/sample-pdfs";
import { appears, drawnPage, nextFrame } from "./frames";

/** What the measuring program calls. */
export interface PdfPage {
  /** Milliseconds from the first use of the viewer, its engine included, until a page is drawn. */
  start: () => Promise<number>;
  /** The same for another file in the open viewer. */
  openAnother: () => Promise<number>;
  /** Turns a page in the middle: how long until it is turned, and by how many pixels the middle of it moved. */
  turn: () => Promise<{ milliseconds: number; moved: number }>;
}

declare global {
  interface Window {
    pdfPage: PdfPage;
  }
}

const samples = Promise.all(["300 Pages", "Five Pages"].map(drawSample));
const root = createRoot(document.getElementById("root")!);

const boxOf = (page: number) => document.querySelector(`[data-pdf-viewer-page="${page}"]`)!.getBoundingClientRect();
const middleOf = ({ top, bottom }: DOMRect) => (top + bottom) / 2;

async function open(src: string | undefined, pages: number): Promise<number> {
  const start = performance.now();
  const { PDFViewer } = await import("@velto/ui/components/pdf-viewer");
  root.render(
    <div className="h-dvh">
      <PDFViewer src={src} />
    </div>,
  );
  await appears(() => document.body.textContent?.includes(`of ${pages}`));
  await drawnPage("[data-pdf-viewer-page='1']");
  return performance.now() - start;
}

window.pdfPage = {
  start: async () => open((await samples)[0], 300),
  openAnother: async () => {
    const [long, short] = await samples;
    await open(short, 5);
    return open(long, 300);
  },
  turn: async () => {
    const pages = document.querySelector("[data-slot=pdf-viewer-pages]")!;
    pages.closest("[data-slot=scroll-area-viewport]")!.scrollTop = 816 * 20 + 100;
    await appears(() => document.querySelector("[aria-label^='Current page 21']"));
    await drawnPage("[data-pdf-viewer-page='21']");
    const before = middleOf(boxOf(21));
    const start = performance.now();
    document.querySelector<HTMLElement>("[aria-label='Rotate clockwise']")!.click();
    const milliseconds = performance.now() - start;
    await nextFrame();
    return { milliseconds, moved: Math.abs(middleOf(boxOf(21)) - before) };
  },
};

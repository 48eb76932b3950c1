import { Button } from "@velto/ui/components/button";
import * as Dialog from "@velto/ui/components/dialog";
import { ToggleGroup, ToggleGroupItem } from "@velto/ui/components/toggle-group";
import { lazy, Suspense, useEffect, useState } from "react";
import { drawSample, SAMPLE_PDFS } from "../sample-pdfs";
import type { GallerySection } from "../section";

const PDFViewer = lazy(async () => ({ default: (await import("@velto/ui/components/pdf-viewer")).PDFViewer }));

const NAMES = [...Object.keys(SAMPLE_PDFS), "Damaged", "None"];

function useSample(name: string): string | undefined {
  const [src, setSrc] = useState<string>();
  useEffect(() => {
    let address: string | undefined;
    let isGone = false;
    void drawSample(name).then((drawn) => {
      address = drawn;
      if (!isGone) setSrc(drawn);
    });
    return () => {
      isGone = true;
      if (address) URL.revokeObjectURL(address);
    };
  }, [name]);
  return src;
}

function Pdf() {
  const [name, setName] = useState("Five Pages");
  const [isNarrow, setIsNarrow] = useState(false);
  const src = useSample(name);
  const viewer = (
    <Suspense>
      <PDFViewer src={src} fileName={name} />
    </Suspense>
  );
  return (
    <div className="flex h-[calc(100dvh-3rem)] flex-col gap-3">
      <div className="flex flex-wrap items-center gap-3">
        <ToggleGroup
          aria-label="File"
          variant="outline"
          value={[name]}
          onValueChange={([next]) => next && setName(next)}
        >
          {NAMES.map((each) => (
            <ToggleGroupItem key={each} value={each}>
              {each}
            </ToggleGroupItem>
          ))}
        </ToggleGroup>
        <Button variant="outline" onClick={() => setIsNarrow(!isNarrow)}>
          {isNarrow ? "Wide" : "Narrow"}
        </Button>
        <Dialog.Dialog>
          <Dialog.DialogTrigger render={<Button variant="outline" />}>In a Dialog…</Dialog.DialogTrigger>
          <Dialog.DialogPopup size="4xl">
            <Dialog.DialogHeader>
              <Dialog.DialogTitle>{name}</Dialog.DialogTitle>
            </Dialog.DialogHeader>
            <Dialog.DialogBody>
              <div className="h-[70dvh] overflow-hidden rounded-lg border">{viewer}</div>
            </Dialog.DialogBody>
          </Dialog.DialogPopup>
        </Dialog.Dialog>
      </div>
      <textarea aria-label="Paste here" placeholder="Paste here" className="h-10 rounded-lg border p-2" />
      <div className="min-h-0 flex-1 overflow-hidden rounded-lg border" style={{ width: isNarrow ? 640 : undefined }}>
        {viewer}
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "PDF", group: "Conversation", Component: Pdf };

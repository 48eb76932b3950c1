import { useGetPuck } from "@puckeditor/core";
import { toastManager } from "@velto/ui/components/toast";
import { use, useState } from "react";
import type { LetterDocument } from "../document/letter-document";
import { LetterDataContext } from "../sheet/letter-contexts";

const FILE_NAME = "pre-approval-letter.pdf";

function save(file: Blob) {
  const url = URL.createObjectURL(file);
  const link = document.createElement("a");
  link.href = url;
  link.download = FILE_NAME;
  link.click();
  // The browser reads the address a moment after the click.
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}

/** Creates the PDF from the letter as it is when the member asks; they can go on writing meanwhile. */
export function useLetterDownload() {
  const [exporting, setExporting] = useState(false);
  /** Letters that the PDF's fonts lack, until the member has decided. */
  const [missing, setMissing] = useState<string[]>([]);
  const letterData = use(LetterDataContext);
  const getPuck = useGetPuck();
  const download = async ({ isComplete = true } = {}) => {
    if (exporting || !letterData) return;
    setExporting(true);
    setMissing([]);
    const { branding, values } = letterData;
    const data = getPuck().appState.data as LetterDocument;
    try {
      const { createLetterPdfBlob, missingLetters } = await import("../pdf/create-letter-pdf");
      const letters = isComplete ? await missingLetters({ branding, data, values }) : [];
      if (letters.length > 0) setMissing(letters);
      else save(await createLetterPdfBlob({ branding, data, values }));
    } catch (error) {
      console.error(error);
      toastManager.add({
        type: "error",
        title: "Couldn't create PDF",
        description: "Try again, or check the letter's logo URLs.",
      });
    }
    setExporting(false);
  };
  return { download, exporting, missing, stay: () => setMissing([]) };
}

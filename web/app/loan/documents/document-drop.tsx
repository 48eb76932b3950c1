import { UPLOADS } from "@velto/definitions/limits";
import { toastManager } from "@velto/ui/components/toast";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ReactNode, useState } from "react";
import { useDropzone } from "react-dropzone";
import { COULDNT_ADD, useAddPaper } from "./use-add-paper";

const { bytes: LARGEST } = UPLOADS.document;
const ACCEPTED = {
  "application/pdf": [".pdf"],
  "image/jpeg": [".jpg", ".jpeg"],
  "image/png": [".png"],
  "image/webp": [".webp"],
};

/** One after the other: a loan's papers come by the dozen, and each may be large. */
function useAddDocuments(loanKey: string) {
  const addPaper = useAddPaper();
  const [waiting, setWaiting] = useState(0);
  const addAll = async (files: File[]) => {
    setWaiting((count) => count + files.length);
    for (const file of files) {
      await addPaper(loanKey, file.name, () => file);
      setWaiting((count) => count - 1);
    }
  };
  return { addAll, isAdding: waiting > 0 };
}

interface DocumentDropProps {
  loanKey: string;
  className?: string;
  /** `choose` opens the system's dialog. */
  children: (adding: { choose: () => void; isAdding: boolean }) => ReactNode;
}

/** Papers that are dropped here, or chosen, become documents of the loan. */
export function DocumentDrop({ loanKey, className, children }: DocumentDropProps) {
  const { addAll, isAdding } = useAddDocuments(loanKey);
  const { getRootProps, getInputProps, isDragActive, open } = useDropzone({
    accept: ACCEPTED,
    maxSize: LARGEST,
    noClick: true,
    noKeyboard: true,
    onDropAccepted: (files) => void addAll(files),
    onDropRejected: (refused) =>
      toastManager.add({
        type: "error",
        title: COULDNT_ADD,
        description: `${refused.map(({ file }) => file.name).join(", ")}: choose PDFs or photos (JPG, PNG, WebP) of up to ${LARGEST / 1e6} MB.`,
      }),
  });
  return (
    <div {...getRootProps({ tabIndex: undefined })} className={cn("relative", className)}>
      <input {...getInputProps({ "aria-label": "Documents to add" })} />
      {children({ choose: open, isAdding })}
      {isDragActive && (
        <div className="pointer-events-none absolute inset-2 z-50 grid place-items-center rounded-lg border-2 border-dashed border-ring bg-background/95 p-4 text-center text-sm font-medium">
          Drop PDFs or photos to add them to this loan
        </div>
      )}
    </div>
  );
}

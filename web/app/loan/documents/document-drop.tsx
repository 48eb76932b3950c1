import { UPLOADS } from "@velto/definitions/limits";
import { api } from "@velto/backend/convex/_generated/api";
import { toastManager } from "@velto/ui/components/toast";
import { cn } from "@velto/ui/lib/cn";
import { useMutation } from "convex/react";
import { type ReactNode, useState } from "react";
import { useDropzone } from "react-dropzone";
import { showFailure } from "@/lib/data/show-failure";
import { UploadRefused, useFileStorage } from "@/lib/data/use-file-storage";
import { loanRoute } from "@/lib/names/loan-route";

const { bytes: LARGEST } = UPLOADS.document;
const TITLE = "Couldn't Add Document";
const ACCEPTED = {
  "application/pdf": [".pdf"],
  "image/jpeg": [".jpg", ".jpeg"],
  "image/png": [".png"],
  "image/webp": [".webp"],
};

async function paperOf(file: File): Promise<File> {
  if (!file.type.startsWith("image/")) return file;
  const { photographedPage } = await import("./photographed-page");
  return photographedPage(file).catch(() => {
    throw new UploadRefused("This photo can't be opened.");
  });
}

/** One after the other: a loan's papers come by the dozen, and each may be large. */
function useAddDocuments(loanKey: string) {
  const store = useFileStorage(api.documentUploads);
  const add = useMutation(api.documentUploads.add);
  const [waiting, setWaiting] = useState(0);

  const addOne = async (given: File) => {
    try {
      const file = await paperOf(given);
      const storageKey = await store(file);
      const id = await add({ ...loanRoute(loanKey), storageKey, fileName: file.name });
      if (!id) toastManager.add({ title: "Already Here", description: `This loan has "${given.name}" already.` });
    } catch (error) {
      if (error instanceof UploadRefused)
        toastManager.add({ type: "error", title: TITLE, description: `${given.name}: ${error.message}` });
      else showFailure({ title: TITLE, advice: `Add "${given.name}" again.` }, error);
    }
  };
  const addAll = async (files: File[]) => {
    setWaiting((count) => count + files.length);
    for (const file of files) {
      await addOne(file);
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
        title: TITLE,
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

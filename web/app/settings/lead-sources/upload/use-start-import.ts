import { api } from "@velto/backend/convex/_generated/api";
import { UPLOADS } from "@velto/definitions/limits";
import type { FileMapping } from "@velto/leads/map-file";
import { LOCALE } from "@velto/utils/locale";
import { toastManager } from "@velto/ui/components/toast";
import { useMutation } from "convex/react";
import { useIsMounted } from "@velto/ui/hooks/use-is-mounted";
import { useRef, useState } from "react";
import { delayLeaving } from "@/lib/data/save-before-leaving";
import { failureSentence } from "@/lib/data/readable-error";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { UploadRefused, useFileStorage } from "@/lib/data/use-file-storage";
import { followImport } from "./follow-import";
import type { LeadFileReader } from "./lead-file-reader";

interface ImportOrder {
  mapping: FileMapping;
  campaign: string;
  readyCount: number;
  leadProviderSlug: string;
  skipSequenceEnrollment: boolean;
}

const MOST_BYTES = UPLOADS.csvImport.bytes;
const TOO_LARGE = `These leads take more than ${MOST_BYTES / 1_000_000} MB. Split the file & upload its parts one by one.`;

const sentenceOf = (error: unknown): string => {
  const otherwise = "Failed to start lead import.";
  return error instanceof UploadRefused ? error.message || otherwise : failureSentence(error, otherwise);
};

/** Uploads the leads to the backend, which imports them by itself. */
export function useStartImport(reader: LeadFileReader, onStarted: (csvImportId: string) => void) {
  const [isStarting, setIsStarting] = useState(false);
  const [error, setError] = useFailureLine("Couldn't Import Leads");
  // A ref: two buttons start the import, and a second click comes before the next render.
  const isRunning = useRef(false);
  const isOpen = useIsMounted();
  const storeFile = useFileStorage(api.csvImports);
  const create = useMutation(api.csvImports.createMappedCsvImport);

  const start = async ({ mapping, campaign, readyCount, ...order }: ImportOrder): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    const release = delayLeaving(() => true);
    setIsStarting(true);
    setError(null);
    try {
      const leads = await reader.write(mapping, campaign.trim());
      if (leads.size > MOST_BYTES) throw new UploadRefused(TOO_LARGE);
      const file = new File([leads], `velto-lead-import-${Date.now()}.csv`, { type: "text/csv" });
      const csvImportId = await create({ ...order, csvStorageKey: await storeFile(file) });
      toastManager.add({
        type: "success",
        title: "Lead Import Queued",
        description: `${readyCount.toLocaleString(LOCALE)} leads queued.`,
      });
      if (isOpen.current) onStarted(csvImportId);
      else followImport(csvImportId);
    } catch (failure) {
      setError(sentenceOf(failure));
    }
    isRunning.current = false;
    release();
    setIsStarting(false);
  };
  return { start, isStarting, error };
}

import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { useEffect, useState } from "react";
import type { LoanFileReading } from "./read-loan-file.worker";

export type LoanFile =
  | { status: "reading" }
  | { status: "failed"; message: string }
  | { status: "ready"; loan: Mismo34Loan; xml: string };

const UNREADABLE = "Could not read this file. Try dropping it again.";

/** Reads the file beside the page, which stays free to move meanwhile. */
export function useLoanFile(file: File): LoanFile {
  const [read, setRead] = useState<{ file: File; result: LoanFile }>();

  useEffect(() => {
    const worker = new Worker(new URL("./read-loan-file.worker.ts", import.meta.url), { type: "module" });
    const finish = (reading: LoanFileReading) => {
      setRead({
        file,
        result:
          "xml" in reading
            ? { status: "ready", ...reading }
            : { status: "failed", message: reading.message || UNREADABLE },
      });
      worker.terminate();
    };
    worker.addEventListener("message", ({ data }: MessageEvent<LoanFileReading>) => finish(data));
    worker.addEventListener("error", () => finish({ message: UNREADABLE }));
    worker.postMessage(file);
    return () => worker.terminate();
  }, [file]);

  return read?.file === file ? read.result : { status: "reading" };
}

import { decodeLoanFile } from "@velto/mismo/decode-file";
import { LARGEST_UPLOAD, withoutPapers } from "@velto/mismo/limits";
import { type Mismo34Loan, parseMismo34Loan } from "@velto/mismo/mismo-34-loan";
import { RuleError } from "@velto/utils/rule-error";

export type LoanFileReading = { loan: Mismo34Loan; xml: string } | { message: string };

async function read(file: File): Promise<LoanFileReading> {
  try {
    const bytes = await file.slice(0, LARGEST_UPLOAD).arrayBuffer();
    const xml = withoutPapers(decodeLoanFile(new Uint8Array(bytes)));
    return { loan: parseMismo34Loan(xml).data, xml };
  } catch (error) {
    return { message: error instanceof RuleError ? error.message : "" };
  }
}

self.addEventListener("message", ({ data: file }: MessageEvent<File>) => {
  void read(file).then((reading) => self.postMessage(reading));
});

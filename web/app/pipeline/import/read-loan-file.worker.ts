import { decodeLoanFile } from "@velto/mismo/decode-file";
import { LONGEST_FILE } from "@velto/mismo/limits";
import { type Mismo34Loan, parseMismo34Loan } from "@velto/mismo/mismo-34-loan";
import { RuleError } from "@velto/utils/rule-error";

export type LoanFileReading = { loan: Mismo34Loan; xml: string } | { message: string };

/** No character takes more bytes. Of a longer file only as much is read as shows that it is too long. */
const BYTES = 3;

async function read(file: File): Promise<LoanFileReading> {
  try {
    const bytes = await file.slice(0, BYTES * (LONGEST_FILE + 1)).arrayBuffer();
    const xml = decodeLoanFile(new Uint8Array(bytes));
    return { loan: parseMismo34Loan(xml).data, xml };
  } catch (error) {
    return { message: error instanceof RuleError ? error.message : "" };
  }
}

self.addEventListener("message", ({ data: file }: MessageEvent<File>) => {
  void read(file).then((reading) => self.postMessage(reading));
});

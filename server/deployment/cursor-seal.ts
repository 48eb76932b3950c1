import { Buffer } from "node:buffer";
import { createCipheriv, createDecipheriv, createHmac, timingSafeEqual } from "node:crypto";

/**
 * Page cursors name a place in an index and so hold field values, perhaps of rows that the caller may not see.
 * They are encrypted, and bound to their query. The same place always gives the same text, since live results are
 * compared by it: the nonce is therefore a keyed hash of the content, which also proves that nobody changed it.
 */
export class CursorSeal {
  private readonly secret: Buffer;

  constructor(secret: Buffer) {
    this.secret = secret;
  }

  seal(queryHash: Buffer, position: string): string {
    const content = Buffer.from(position, "utf16le");
    const nonce = this.hash(queryHash, content);
    const cipher = createCipheriv("aes-256-ctr", this.secret, nonce);
    return Buffer.concat([nonce, cipher.update(content)]).toString("base64url");
  }

  open(queryHash: Buffer, cursor: string): string {
    const bytes = Buffer.from(cursor, "base64url");
    const nonce = bytes.subarray(0, 16);
    if (nonce.length === 16) {
      const content = createDecipheriv("aes-256-ctr", this.secret, nonce).update(bytes.subarray(16));
      if (timingSafeEqual(this.hash(queryHash, content), nonce)) return content.toString("utf16le");
    }
    // The clients look for these words and then begin the list anew.
    const data = { isConvexSystemError: true, paginationError: "InvalidCursor" };
    throw Object.assign(new Error("InvalidCursor: the page cursor belongs to another query."), { data });
  }

  private hash(queryHash: Buffer, content: Buffer): Buffer {
    return createHmac("sha256", this.secret).update(queryHash).update(content).digest().subarray(0, 16);
  }
}

import type { MessageMedia } from "@velto/sms/records";

/** Smaller ones arrive with every large carrier. Pictures are made smaller on the way. */
const LARGEST_OTHER = 1_000_000;

/** Why a file may not arrive. The telephone company takes it, and the recipient's carrier is unknown before sending. */
export function carrierWarning(files: readonly Pick<MessageMedia, "contentType" | "size">[]): string | undefined {
  if (files.some(({ contentType }) => contentType === "application/pdf"))
    return "Phones at AT&T don't get PDF files. Send it by email, too.";
  const isLarge = files.some(({ contentType, size }) => !contentType.startsWith("image/") && size > LARGEST_OTHER);
  return isLarge ? "Many carriers refuse sound and video over 1 MB. Send it by email, too." : undefined;
}

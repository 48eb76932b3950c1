/** A file that goes with the next message. Its address lives as long as the attachment. */
export interface PromptAttachment {
  id: string;
  type: "file";
  url: string;
  mediaType: string;
  filename: string;
}

export interface PromptInputError {
  code: "accept" | "max_file_size" | "max_files";
  message: string;
}

export interface FileLimits {
  /** MIME types, or patterns such as "image/*", with commas between them. */
  accept?: string | undefined;
  /** How many files may be held. */
  maxFiles?: number | undefined;
  /** In bytes; 0 for any size. */
  maxFileSize?: number | undefined;
}

const MESSAGES = {
  accept: "No files match the accepted types.",
  max_file_size: "All files exceed the maximum size.",
  max_files: "Too many files. Some were not added.",
};

function isAccepted(type: string, accept = ""): boolean {
  const patterns = accept
    .split(",")
    .map((pattern) => pattern.trim())
    .filter(Boolean);
  const matches = (pattern: string) =>
    pattern.endsWith("/*") ? type.startsWith(pattern.slice(0, -1)) : type === pattern;
  return patterns.length === 0 || patterns.some(matches);
}

/** Which of the offered files are taken beside those held already, and what to say about the others. */
export function chooseFiles<Offered extends Pick<File, "type" | "size">>(
  offered: readonly Offered[],
  held: number,
  { accept, maxFiles, maxFileSize }: FileLimits,
): { files: readonly Offered[]; error?: PromptInputError } {
  const refused = (code: PromptInputError["code"], files: readonly Offered[] = []) => ({
    files,
    error: { code, message: MESSAGES[code] },
  });
  const fitting = offered.filter(({ type }) => isAccepted(type, accept));
  if (offered.length > 0 && fitting.length === 0) return refused("accept");
  const small = maxFileSize ? fitting.filter(({ size }) => size <= maxFileSize) : fitting;
  if (fitting.length > 0 && small.length === 0) return refused("max_file_size");
  if (maxFiles === undefined) return { files: small };
  const room = Math.max(0, maxFiles - held);
  return small.length > room ? refused("max_files", small.slice(0, room)) : { files: small };
}

export const attach = (file: File): PromptAttachment => ({
  id: crypto.randomUUID(),
  type: "file",
  url: URL.createObjectURL(file),
  mediaType: file.type,
  filename: file.name,
});

/** The contents behind an address as an address that holds them itself; null when they can't be read. */
export async function convertBlobUrlToDataUrl(url: string): Promise<string | null> {
  try {
    const blob = await (await fetch(url)).blob();
    return await new Promise((resolve) => {
      const reader = new FileReader();
      reader.addEventListener("load", () => resolve(reader.result as string));
      reader.addEventListener("error", () => resolve(null));
      reader.readAsDataURL(blob);
    });
  } catch {
    return null;
  }
}

/** Attachments as a message carries them. */
export const packFiles = (files: readonly PromptAttachment[]): Promise<Omit<PromptAttachment, "id">[]> =>
  Promise.all(
    files.map(async ({ id: _id, ...file }) => ({
      ...file,
      url: file.url.startsWith("blob:") ? ((await convertBlobUrlToDataUrl(file.url)) ?? file.url) : file.url,
    })),
  );

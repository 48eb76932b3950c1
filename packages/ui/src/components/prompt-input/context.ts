import { createContext, type RefObject, use } from "react";
import type { PromptAttachment } from "./attachments";

export interface PromptInputAttachments {
  files: readonly PromptAttachment[];
  add: (files: Iterable<File>) => void;
  remove: (id: string) => void;
  clear: () => void;
  openFileDialog: () => void;
  fileInputRef: RefObject<HTMLInputElement | null>;
}

export const PromptInputContext = createContext<PromptInputAttachments | null>(null);

/** The files of the prompt input around. */
export function usePromptInputAttachments(): PromptInputAttachments {
  const attachments = use(PromptInputContext);
  if (!attachments)
    throw new Error("usePromptInputAttachments must be used within a PromptInput or PromptInputProvider");
  return attachments;
}

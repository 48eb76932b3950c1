import { useEffect, useRef, useState } from "react";
import { attach, chooseFiles, type FileLimits, type PromptAttachment, type PromptInputError } from "./attachments";
import type { PromptInputAttachments } from "./context";

/** The files held for the next message. */
export function useAttachments(
  limits: FileLimits,
  onError: ((error: PromptInputError) => void) | undefined,
): PromptInputAttachments & { removeAll: (gone: readonly PromptAttachment[]) => void } {
  const [files, setFiles] = useState<readonly PromptAttachment[]>([]);
  const fileInputRef = useRef<HTMLInputElement>(null);
  const held = useRef(files);
  useEffect(() => {
    held.current = files;
  }, [files]);
  useEffect(() => () => held.current.forEach(({ url }) => URL.revokeObjectURL(url)), []);

  const removeAll = (gone: readonly PromptAttachment[]) => {
    const ids = new Set(gone.map(({ id }) => id));
    for (const { url } of gone) URL.revokeObjectURL(url);
    setFiles((current) => current.filter(({ id }) => !ids.has(id)));
  };
  return {
    files,
    fileInputRef,
    add: (offered) => {
      const chosen = chooseFiles([...offered], files.length, limits);
      if (chosen.error) onError?.(chosen.error);
      const added = chosen.files.map(attach);
      if (added.length > 0) setFiles((current) => [...current, ...added]);
    },
    remove: (id) => removeAll(files.filter((file) => file.id === id)),
    clear: () => removeAll(files),
    openFileDialog: () => fileInputRef.current?.click(),
    removeAll,
  };
}

import { toastsAbove } from "@velto/ui/lib/notices/toasts-above";
import { LOCALE } from "@velto/utils/locale";
import type { Editor } from "@tiptap/react";
import { hasUnresolvedSmsTemplate } from "@velto/definitions/template-tags";
import { plainTextContent } from "@velto/editor/plain-text";
import type { ConversationDraft } from "@velto/sms/records";
import { cn } from "@velto/ui/lib/parts/cn";
import { useEffect, useLayoutEffect, useRef } from "react";
import type { SmsViewer } from "../data/rows";
import type { TemplateSource } from "../data/use-template-context";
import { carrierWarning } from "./carrier-warning";
import { MessageComposer, textOf } from "./message-composer";
import { SmsTemplatePicker } from "./sms-template-picker";

interface SmsComposerProps extends TemplateSource {
  draft: ConversationDraft;
  disabled: boolean;
  uploading: boolean;
  uploadError: string | null;
  limits: SmsViewer["limits"];
  hasContactAssociation?: boolean;
  /** As wide as its container. */
  compact?: boolean;
  isAside?: boolean;
  onChange: (body: string) => void;
  onAddFiles: (files: File[]) => void;
  onRemoveFile: (storageId: string) => void;
  onSubmit: (body: string) => unknown;
}

export function SmsComposer({
  draft,
  disabled,
  uploading,
  uploadError,
  limits,
  contactId,
  hasContactAssociation = contactId !== undefined,
  compact = false,
  isAside = false,
  onChange,
  onAddFiles,
  onRemoveFile,
  onSubmit,
  ...loan
}: SmsComposerProps) {
  const { maxBodyLength, maxAttachmentBytes } = limits;
  const submit = (text: string) => {
    if (hasUnresolvedSmsTemplate(text)) throw new Error("Complete the template fields before sending.");
    if (text.length > maxBodyLength)
      throw new Error(`Use ${maxBodyLength.toLocaleString(LOCALE)} characters or fewer.`);
    return onSubmit(text);
  };
  return (
    <div
      ref={compact ? undefined : toastsAbove}
      // A layer of its own: otherwise the browser repaints the whole page for each typed letter.
      className={cn("w-full", !compact && "mx-auto max-w-3xl bg-background px-5 pb-4 will-change-[opacity]")}
    >
      <MessageComposer
        attachments={{
          files: draft.attachments.map(({ storageId, filename, contentType, url }) => ({
            id: storageId,
            filename,
            mediaType: contentType,
            url: url ?? "",
          })),
          isUploading: uploading,
          error: uploadError,
          warning: carrierWarning(draft.attachments),
          addFiles: onAddFiles,
          removeFile: ({ id }) => onRemoveFile(id),
        }}
        attachmentHint={`Attach media (up to ${maxAttachmentBytes / 1_000_000} MB)`}
        defaultValue={draft.body}
        disabled={disabled}
        isAside={isAside}
        plainText
        label="Text message"
        placeholder="Message"
        onChange={onChange}
        onSubmit={submit}
      >
        {(editor) => (
          <>
            <ComposerSync editor={editor} body={draft.body} disabled={disabled} />
            <SmsTemplatePicker {...{ editor, disabled, contactId, hasContactAssociation }} {...loan} />
            <LetterCount editor={editor} most={maxBodyLength} />
          </>
        )}
      </MessageComposer>
    </div>
  );
}

/** Counting faster than this would help no reader. */
const COUNT_EVERY = 100;

/** Writes the count directly into a box of fixed size, so that typing causes no rendering and no layout. */
function LetterCount({ editor, most }: { editor: Editor; most: number }) {
  const box = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const count = box.current!;
    // Another text in the same node leaves all styles as they are; a new node doesn't.
    const text = count.firstChild as Text;
    const write = () => {
      const { length } = textOf(editor);
      text.data = length === 0 ? " " : `${length}/${most}`;
      count.toggleAttribute("data-over", length > most);
    };
    write();
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isLate = false;
    const rest = () => {
      timer = undefined;
      if (isLate) follow();
    };
    const follow = () => {
      isLate = timer !== undefined;
      if (isLate) return;
      write();
      timer = setTimeout(rest, COUNT_EVERY);
    };
    editor.on("transaction", follow);
    return () => {
      clearTimeout(timer);
      editor.off("transaction", follow);
    };
  }, [editor, most]);
  return (
    <span className="relative ms-auto h-4 w-24 [&+button]:ms-1">
      <span
        ref={box}
        className="absolute inset-0 text-end text-xs text-muted-foreground tabular-nums contain-strict data-over:text-destructive-foreground"
      >
        {" "}
      </span>
    </span>
  );
}

/**
 * Brings a draft that was changed in another window into the field, without reporting it as typed. Text typed since the
 * last pause isn't in the draft yet: only a newer draft may replace it, not a lock of the field.
 */
function ComposerSync({ editor, body, disabled }: { editor: Editor; body: string; disabled: boolean }) {
  useEffect(() => {
    if (!editor.isDestroyed && editor.isEditable === disabled) editor.setEditable(!disabled, false);
  }, [editor, disabled]);
  useEffect(() => {
    if (editor.isDestroyed || textOf(editor) === body) return;
    editor.commands.setContent(plainTextContent(body), { emitUpdate: false });
  }, [editor, body]);
  return null;
}

import { Attachment, AttachmentContent, AttachmentMedia, AttachmentTitle } from "@velto/ui/components/attachment";
import { Button } from "@velto/ui/components/button";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Paperclip16 } from "@velto/ui/components/icons/16px/paperclip";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import {
  PromptInput,
  PromptInputBody,
  PromptInputFooter,
  PromptInputHeader,
  PromptInputSubmit,
} from "@velto/ui/components/prompt-input/prompt-input";
import { TokenField, type TokenFieldProps } from "@velto/ui/components/token-field/token-field";
import { cn } from "@velto/ui/lib/parts/cn";
import { leaveFocus } from "@velto/ui/lib/pointer/double-click";
import { usePromptInputAttachments } from "@velto/ui/prompt-input/context";
import { type ReactNode, useEffect, useId, useRef } from "react";
import { getMessageLength, LONGEST_MESSAGE } from "../events";

export const DEFAULT_MAX_LENGTH = LONGEST_MESSAGE;

export interface AgentChatComposerProps {
  value: string;
  onChange: (text: string) => void;
  onSubmit: (text: string) => unknown;
  onStop?: () => void;
  attachments?: "enabled" | "hidden";
  /** Has the focus when it appears and after sending. */
  autoFocus?: boolean;
  disabled?: boolean;
  disabledReason?: string;
  /** The agent works: the button stops it. */
  isBusy?: boolean;
  /** The chat isn't ready: the member can write, but not send. */
  isPreparing?: boolean;
  /** In Unicode code points. */
  maxLength?: number;
  placeholder?: string;
  /** Replaces the usual field. */
  input?: ReactNode;
  footerStart?: ReactNode;
  footerEnd?: ReactNode;
  className?: string;
}

const FIELD = "textarea, input:not([type=hidden]):not([type=file]), [contenteditable=true]";

const focusField = (form: HTMLElement | null) =>
  form?.querySelector<HTMLElement>(FIELD)?.focus({ preventScroll: true });

/** A message to the agent: text, perhaps files, and a button that sends or stops. */
export function AgentChatComposer({
  value,
  onChange,
  onSubmit,
  onStop,
  attachments = "enabled",
  autoFocus = true,
  disabled = false,
  disabledReason,
  isBusy = false,
  isPreparing = false,
  maxLength = DEFAULT_MAX_LENGTH,
  placeholder = "Ask ryn anything...",
  input,
  footerStart,
  footerEnd,
  className,
}: AgentChatComposerProps) {
  const id = useId();
  const frame = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!autoFocus || disabled) return;
    const next = requestAnimationFrame(() => focusField(frame.current));
    return () => cancelAnimationFrame(next);
  }, [autoFocus, disabled]);

  const isSendable = (text: string) => text !== "" && getMessageLength(text) <= maxLength;
  const send = async ({ text }: { text: string }) => {
    const message = text.trim();
    // The form puts back a message that it couldn't send.
    if (!isSendable(message) || disabled || isBusy || isPreparing) return;
    if (autoFocus) focusField(frame.current);
    await onSubmit(message);
  };
  const hasFiles = attachments === "enabled";
  return (
    <div ref={frame} className="contents">
      <PromptInput
        data-chat-composer=""
        aria-label={disabledReason}
        multiple={hasFiles}
        globalDrop={hasFiles}
        className={cn("*:data-[slot=input-group]:rounded-2xl", className)}
        onSubmit={send}
      >
        <PromptInputBody>
          {input ?? (
            <ChatInput
              attachments={attachments}
              id={id}
              autoFocus={autoFocus}
              disabled={disabled}
              placeholder={placeholder}
              value={value}
              onChange={(event) => onChange(event.currentTarget.value)}
            />
          )}
        </PromptInputBody>
        {hasFiles && <ChatAttachments />}
        <PromptInputFooter>
          <div className="flex items-center gap-1">
            {footerStart}
            {hasFiles && <AddFileButton disabled={disabled} />}
          </div>
          <div className="flex items-center gap-1">
            {footerEnd}
            <PromptInputSubmit
              className="rounded-full [corner-shape:round]!"
              variant="default"
              size="icon-sm"
              status={isBusy ? "streaming" : "ready"}
              disabled={disabled || isPreparing || (!isBusy && !isSendable(value.trim()))}
              {...(onStop && { onStop })}
            />
          </div>
        </PromptInputFooter>
      </PromptInput>
    </div>
  );
}

export function ChatInput({ attachments, ...props }: TokenFieldProps & { attachments: "enabled" | "hidden" }) {
  const { openFileDialog } = usePromptInputAttachments();
  const files = {
    id: "files-and-folders",
    label: "Files and folders",
    icon: <Paperclip16 />,
    onSelect: openFileDialog,
  };
  return <TokenField {...props} aria-label="Message Velto" actions={attachments === "enabled" ? [files] : []} />;
}

export function ChatAttachments() {
  const { files, remove } = usePromptInputAttachments();
  if (files.length === 0) return null;
  return (
    <PromptInputHeader>
      {files.map(({ id, filename, mediaType, url }) => {
        const isImage = mediaType.includes("image");
        return (
          <Attachment key={id} size="xs" orientation={isImage ? "vertical" : "horizontal"}>
            {isImage ? (
              <AttachmentMedia variant="image">
                <img src={url} alt={filename || id} />
              </AttachmentMedia>
            ) : (
              <AttachmentContent>
                <AttachmentTitle>{filename}</AttachmentTitle>
              </AttachmentContent>
            )}
            <Button
              variant="ghost"
              size="icon-xs"
              aria-label="Remove attachment"
              className={isImage ? "absolute top-1 right-1" : ""}
              onClick={() => remove(id)}
            >
              <Cross />
            </Button>
          </Attachment>
        );
      })}
    </PromptInputHeader>
  );
}

export function AddFileButton({ disabled }: { disabled: boolean }) {
  const { openFileDialog } = usePromptInputAttachments();
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      className="rounded-full [corner-shape:round]!"
      aria-label="Attach files"
      disabled={disabled}
      onMouseDown={leaveFocus}
      onClick={openFileDialog}
    >
      <Plus />
    </Button>
  );
}

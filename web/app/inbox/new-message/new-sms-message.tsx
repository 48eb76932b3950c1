import type { ConversationDraft } from "@velto/sms/records";
import { toastManager } from "@velto/ui/components/toast";
import { useEffectEvent, useLayoutEffect, useState } from "react";
import { useUnsent } from "@/lib/data/unsent";
import { SmsComposer } from "../composer/sms-composer";
import type { SmsViewer } from "../data/rows";
import { useSendNewSmsMessage } from "../data/send-new-message";
import { useMediaUpload } from "../data/upload-media";
import type { Recipient } from "../recipient";
import { RecipientChooser } from "./recipient-chooser";

export interface NewSmsMessageProps {
  viewer: SmsViewer;
  initialRecipients?: readonly Recipient[];
  loanKey?: string;
  loanId?: string;
  /** The message has been taken. */
  onSent: (conversationId: string) => unknown;
  onSendingChange?: (sending: boolean) => void;
}

const EMPTY: ConversationDraft = { body: "", attachments: [] };

/** Writes to somebody, be there a conversation already or not. */
export function NewSmsMessage({
  viewer,
  initialRecipients = [],
  loanKey,
  loanId,
  onSent,
  onSendingChange,
}: NewSmsMessageProps) {
  const addressed = initialRecipients.map(({ phoneNumber }) => phoneNumber).join();
  const untouched = { recipients: initialRecipients, draft: EMPTY };
  const [{ recipients, draft }, setMessage] = useUnsent(`message:${addressed}`, untouched);
  const changeDraft = (change: (draft: ConversationDraft) => Partial<ConversationDraft>) =>
    setMessage((current) => ({ ...current, draft: { ...current.draft, ...change(current.draft) } }));
  // People who were chosen without a word to them aren't there the next time: they would read what is meant for others.
  const forgetPeople = useEffectEvent(() => {
    if (!draft.body && draft.attachments.length === 0) setMessage(untouched);
  });
  useLayoutEffect(() => forgetPeople(), []);
  const [isSending, setIsSending] = useState(false);
  const uploads = useMediaUpload(viewer.limits);
  const sendMessage = useSendNewSmsMessage();
  const isLocked = isSending || viewer.sendDisabledReason !== null;
  const [only] = recipients.length === 1 ? recipients : [];

  const showSending = (sending: boolean) => {
    setIsSending(sending);
    onSendingChange?.(sending);
  };
  const send = async (body: string) => {
    uploads.clearError();
    showSending(true);
    let conversationId: string;
    try {
      const numbers = recipients.map(({ phoneNumber }) => phoneNumber);
      conversationId = await sendMessage({
        recipients: numbers,
        body,
        attachments: draft.attachments,
        loanId,
        loanKey,
      });
    } finally {
      showSending(false);
    }
    setMessage(untouched);
    try {
      await onSent(conversationId);
    } catch {
      // It is on its way: nothing may ask to send it again.
      toastManager.add({ type: "error", title: "Couldn't Open Conversation", description: "Your message was sent." });
    }
  };
  return (
    <div className="flex flex-col gap-3">
      {viewer.sendDisabledReason && <p className="text-muted-foreground">{viewer.sendDisabledReason}</p>}
      <RecipientChooser
        recipients={recipients}
        onChange={(next) => setMessage((current) => ({ ...current, recipients: next }))}
        max={viewer.limits.maxRecipients}
        disabled={isLocked}
      />
      {recipients.length > 1 && (
        <p className="text-xs text-muted-foreground">Group recipients can see each other’s phone numbers.</p>
      )}
      <SmsComposer
        compact
        draft={draft}
        disabled={isLocked || recipients.length === 0}
        uploading={uploads.isUploading}
        uploadError={uploads.error}
        limits={viewer.limits}
        {...{ loanKey, loanId }}
        contactId={only?.contactId}
        hasContactAssociation={recipients.some(({ contactId }) => contactId !== undefined)}
        onChange={(body) => changeDraft(() => ({ body }))}
        onAddFiles={(files) =>
          void uploads.add(files, draft.attachments.length, (media) => {
            changeDraft(({ attachments }) => ({ attachments: [...attachments, ...media] }));
          })
        }
        onRemoveFile={(id) => {
          uploads.clearError();
          changeDraft(({ attachments }) => ({
            attachments: attachments.filter(({ storageId }) => storageId !== id),
          }));
        }}
        onSubmit={send}
      />
    </div>
  );
}

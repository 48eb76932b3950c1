import { Dialog, DialogBody, DialogHeader, DialogPopup, DialogTitle } from "@velto/ui/components/dialog";
import { useState } from "react";
import { NewSmsMessage, type NewSmsMessageProps } from "./new-sms-message";

interface NewConversationProps extends Omit<NewSmsMessageProps, "onSendingChange"> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function NewConversation({ open, onOpenChange, ...message }: NewConversationProps) {
  const [isSending, setIsSending] = useState(false);
  return (
    <Dialog open={open} onOpenChange={(next) => !isSending && onOpenChange(next)}>
      <DialogPopup size="lg">
        <DialogHeader>
          <DialogTitle>New Message</DialogTitle>
        </DialogHeader>
        <DialogBody data-keeps-itself className="pb-4">
          <NewSmsMessage {...message} onSendingChange={setIsSending} />
        </DialogBody>
      </DialogPopup>
    </Dialog>
  );
}

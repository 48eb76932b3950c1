import { parseAnyPhone } from "@velto/utils/phone";
import type { SmsViewer } from "../data/rows";
import { useMessagingContact } from "../data/use-template-context";
import { PermissionsButton } from "../entry/permissions-button";
import { NewSmsMessage } from "../new-message/new-sms-message";
import { contactName } from "../recipient";

interface EmailTextReplyProps {
  contactId?: string;
  viewer: SmsViewer;
  onSent: (conversationId: string) => unknown;
}

/** Answers a letter by text. */
export function EmailTextReply({ contactId, viewer, onSent }: EmailTextReplyProps) {
  const contact = useMessagingContact(contactId);
  if (contactId && contact === undefined) return <output className="text-muted-foreground">Loading Contact…</output>;
  if (contact?.optOutText)
    return (
      <p className="flex items-center gap-2 text-muted-foreground">
        This contact has opted out of text messages.
        <PermissionsButton asked={{ way: contact.phone }} />
      </p>
    );
  const phoneNumber = parseAnyPhone(contact?.phone)?.e164;
  if (!contact || !phoneNumber) {
    return <p className="text-muted-foreground">Add a phone number to this contact to reply by text.</p>;
  }
  const recipient = { contactId: contact._id, name: contactName(contact), phoneNumber };
  return (
    <NewSmsMessage
      isAside
      key={`${contact._id} ${phoneNumber}`}
      viewer={viewer}
      initialRecipients={[recipient]}
      onSent={onSent}
    />
  );
}

import { formatPhone, parseAnyPhone } from "@velto/utils/phone";

export interface Recipient {
  contactId?: string;
  /** May be empty. */
  name: string;
  phoneNumber: string;
}

export const recipientLabel = ({ name, phoneNumber }: Pick<Recipient, "name" | "phoneNumber">): string =>
  formatPhone(name || phoneNumber);

interface FoundContact {
  _id: string;
  phone?: string;
  fullName?: string;
  firstName?: string;
  lastName?: string;
}

/** A contact's full name, or else first and last name joined. */
export const contactName = ({ fullName, firstName = "", lastName = "" }: FoundContact): string =>
  fullName || `${firstName} ${lastName}`.trim();

/**
 * What the search offers: contacts with a number, then the typed number itself. Each number once, without those already
 * chosen.
 */
export function recipientOptions(
  contacts: readonly FoundContact[],
  search: string,
  recipients: readonly Recipient[],
): Recipient[] {
  const candidates = new Map<string, Recipient>();
  for (const contact of contacts) {
    const phoneNumber = parseAnyPhone(contact.phone)?.e164;
    if (phoneNumber) candidates.set(phoneNumber, { contactId: contact._id, name: contactName(contact), phoneNumber });
  }
  const typed = parseAnyPhone(search)?.e164;
  if (typed && !candidates.has(typed)) candidates.set(typed, { name: "", phoneNumber: typed });
  for (const { phoneNumber } of recipients) candidates.delete(phoneNumber);
  return [...candidates.values()];
}

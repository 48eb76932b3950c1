/**
 * Opens a new message in the mail program. Addresses come with leads and mail from outside: whatever could add another
 * recipient or a header to the link is encoded.
 */
export const mailLink = (email: string, subject: string): string =>
  `mailto:${encodeURIComponent(email).replaceAll("%40", "@").replaceAll("%2B", "+")}?subject=${encodeURIComponent(subject)}`;

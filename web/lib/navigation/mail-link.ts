/**
 * A link that opens a new message in the mail program. Addresses may come from leads and incoming mail, so characters
 * that could add a recipient or a header are encoded.
 */
export const mailLink = (email: string, subject: string): string =>
  `mailto:${encodeURIComponent(email).replaceAll("%40", "@").replaceAll("%2B", "+")}?subject=${encodeURIComponent(subject)}`;

const ESCAPES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/** A text as it stands between tags or in an attribute of HTML and XML. */
export const escapeMarkup = (text: string): string => text.replaceAll(/[&<>"]/g, (character) => ESCAPES[character]!);

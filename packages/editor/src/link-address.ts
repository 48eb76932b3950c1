export const EXAMPLE_ADDRESS = "https://example.com";

const INVALID = `Enter a valid URL, such as ${EXAMPLE_ADDRESS}.`;
const UNSUPPORTED = "Use an https://, http://, mailto:, or tel: link.";
const SCHEMES = new Set(["http:", "https:", "mailto:", "tel:"]);

export const urlScheme = /^[a-z][a-z\d+.-]*:/i;

/** The address that typed text means, or what is wrong with it. */
export function readAddress(typed: string): { href: string } | { error: string } {
  const text = typed.trim();
  const href = urlScheme.test(text) ? text : `https://${text}`;
  if (!URL.canParse(href)) return { error: INVALID };
  return SCHEMES.has(new URL(href).protocol) ? { href } : { error: UNSUPPORTED };
}

export const refusedAddress = INVALID;

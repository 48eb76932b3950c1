export const EXAMPLE_ADDRESS = "https://example.com";

const INVALID = `Enter a valid URL, such as ${EXAMPLE_ADDRESS}.`;
const UNSUPPORTED = "Use an https://, http://, mailto:, or tel: link.";
const SCHEMES = new Set(["http:", "https:", "mailto:", "tel:"]);

export const urlScheme = /^[a-z][a-z\d+.-]*:/i;

/** The address that typed text means, or what is wrong with it. */
export function readAddress(typed: string): { href: string } | { error: string } {
  const text = typed.trim();
  const href = urlScheme.test(text) ? text : `https://${text}`;
  const url = URL.parse(href);
  // Chromium takes blanks in a host, and writes them as "%20".
  if (!url || url.host.includes("%")) return { error: INVALID };
  return SCHEMES.has(url.protocol) ? { href } : { error: UNSUPPORTED };
}

export const refusedAddress = INVALID;

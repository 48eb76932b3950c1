import { DesktopInputError, NativeError } from "./errors";

export type Log = (message: string, error?: unknown) => void;

/** All logging of the main process. Secrets are removed here, so callers needn't do it. */
export const log: Log = (message, error) => {
  const text = error === undefined ? message : `${message} ${errorText(error)}`;
  process.stderr.write(`[velto-desktop] ${redact(text)}\n`);
};

/**
 * For what is tried again and again, such as a connection without a network: the same failure is logged once, and again
 * only after it has worked in between.
 */
export function untilItWorks(tell: Log): { failed: (message: string, error: unknown) => void; worked: () => void } {
  const told = new Set<string>();
  return {
    failed: (message, error) => {
      const text = errorText(error);
      if (!told.has(text)) tell(message, error);
      told.add(text);
    },
    worked: () => told.clear(),
  };
}

/** Names, messages and places only: other members of an error may hold whole requests. */
function errorText(error: unknown): string {
  // The wrapper adds nothing to its cause.
  if (error instanceof NativeError && error.cause !== undefined) return errorText(error.cause);
  if (error instanceof DesktopInputError) return headline(error);
  if (!(error instanceof Error)) return typeof error === "string" ? error : `(${typeof error})`;
  const own = error.stack?.includes(error.message) ? error.stack : headline(error);
  if (!(error.cause instanceof Error)) return own;
  return `${own}${own.includes("\n") ? "\n  " : " "}(caused by ${headline(error.cause)})`;
}

const headline = ({ name, message }: Error) => `${name}: ${message}`;

const SECRETS: [RegExp, string][] = [
  [/com\.veltoos\.desktop:\S+/g, "com.veltoos.desktop:[link]"],
  [/\b(bearer|cookie:?|authorization:?)\s+[^\s"']+/gi, "$1 [secret]"],
  [/([?&#](?:token|code|state|code_challenge|code_verifier|password|secret)=)[^\s&"']+/gi, "$1[secret]"],
  [/\beyJ[\w-]+\.[\w-]+\.[\w-]*/g, "[token]"],
  [/\b(?=\w*\d)(?=\w*[A-Za-z])[\w-]{40,}/g, "[token]"],
  [/[\w.%+-]+@[\w-]+(?:\.[\w-]+)+/g, "[email]"],
  [/\b\d{3}-\d{2}-\d{4}\b/g, "[number]"],
  [/(?<![\w.])(?:\+\d{1,3}[ .-]?)?\(?\d{3}\)?[ .-]\d{3}[ .-]\d{4}\b/g, "[phone]"],
  [/(?<![\w.])\+?\d{9,}\b/g, "[number]"],
];

export function redact(text: string): string {
  return SECRETS.reduce((clean, [pattern, mark]) => clean.replace(pattern, mark), text);
}

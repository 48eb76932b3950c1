/** Validators return texts, issues with a message, or lists of them. */
function messagesOf(error: unknown): string[] {
  if (typeof error === "string") return error ? [error] : [];
  if (Array.isArray(error)) return error.flatMap(messagesOf);
  if (typeof error !== "object" || error === null || !("message" in error)) return [];
  return messagesOf(error.message);
}

/** A field's errors in words, each once. */
export function formatFieldErrors(errors: readonly unknown[]): string {
  return [...new Set(messagesOf(errors))].join(", ");
}

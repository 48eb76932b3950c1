/**
 * The lines of a text as they come, those of one piece together. Empty ones only show that the connection lives: a piece may
 * have no others.
 */
export async function* readLines(body: ReadableStream<Uint8Array>): AsyncGenerator<string[]> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      const lines = (rest + decoder.decode(value, { stream: true })).split("\n");
      rest = lines.pop()!;
      yield lines.filter(Boolean);
    }
  } finally {
    await reader.cancel().catch(() => undefined);
  }
}

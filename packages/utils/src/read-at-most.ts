/** A body, or null as soon as it grows beyond the limit, whatever its length claims to be. */
export async function readAtMost(request: Pick<Request, "body" | "blob">, limit: number): Promise<Blob | null> {
  // Not every runtime gives bodies piece by piece; those that don't have limits of their own.
  if (!request.body) {
    const whole = await request.blob();
    return whole.size > limit ? null : whole;
  }
  const chunks: BlobPart[] = [];
  let size = 0;
  const reader = request.body.getReader();
  for (;;) {
    const { value, done } = await reader.read();
    if (done) return new Blob(chunks);
    size += value.byteLength;
    if (size > limit) {
      await reader.cancel();
      return null;
    }
    chunks.push(value);
  }
}

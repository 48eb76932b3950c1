let shared: AudioContext | undefined;
const borrowers = new Set<symbol>();

/**
 * One audio context for the whole page, since each takes a thread of its own. While open it keeps every stream it has
 * played, and the computer's speakers awake, so the last user to return it closes it.
 */
export function borrowContext(): { context: AudioContext; giveBack: () => void } {
  const context = (shared ??= new AudioContext());
  const borrower = Symbol("borrower");
  borrowers.add(borrower);
  const giveBack = () => {
    if (!borrowers.delete(borrower) || borrowers.size > 0) return;
    shared = undefined;
    context.close().catch(() => undefined);
  };
  return { context, giveBack };
}

let shared: AudioContext | undefined;
const borrowers = new Set<symbol>();

/**
 * One for the page: each context takes a thread of its own. While it is open it holds on to every stream that it has
 * heard, and so to each call of the day, and keeps the machine's speakers awake: whoever gives it back last closes it.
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

/** Letters for a menu or a select, which tell words by the time between them: on a busy machine real keys may come too late. */
export async function typeWord(word: string): Promise<void> {
  for (const key of word) {
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
    await Promise.resolve();
  }
}

/**
 * A word, and keys such as "Enter", for a menu or a select. Those tell words by the time between the letters: on a busy machine real
 * keys may come too late.
 */
export async function typeWord(word: string, ...keys: string[]): Promise<void> {
  for (const key of [...word.split(""), ...keys]) {
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
    await Promise.resolve();
  }
}

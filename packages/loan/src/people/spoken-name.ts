/**
 * A first name for greetings. Lead sources deliver "JENNIFER" and "jennifer", and a greeting in capitals reads like a
 * machine's.
 */
export function spokenName(name: string): string {
  const lower = name.toLowerCase();
  // Two capitals are initials: "AJ".
  const isShouted = name === name.toUpperCase() && name !== lower && name.trim().length > 2;
  if (!isShouted && name !== lower) return name;
  // Hawaiian names may begin with an ʻokina, which is a letter without capitals.
  return lower.replace(/(?<![\p{L}\p{M}\p{N}])\p{Lm}?\p{L}/gu, (letter) => letter.toUpperCase());
}

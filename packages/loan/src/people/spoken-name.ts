/**
 * A first name for greetings. Lead sources deliver "JENNIFER" and "jennifer", and a greeting in capitals reads like a
 * machine's.
 */
export function spokenName(name: string): string {
  const lower = name.toLowerCase();
  // Two capitals are initials: "AJ".
  const isShouted = name === name.toUpperCase() && name !== lower && name.trim().length > 2;
  if (!isShouted && name !== lower) return name;
  return lower.replace(/(?<![\p{L}\p{N}])\p{L}/gu, (letter) => letter.toUpperCase());
}

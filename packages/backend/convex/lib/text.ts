/** "Łucja Wiśnicka" as most keyboards write it. */
export function withoutAccents(text: string): string {
  return text.replaceAll("ł", "l").replaceAll("Ł", "L").normalize("NFD").replace(/\p{M}/gu, "");
}

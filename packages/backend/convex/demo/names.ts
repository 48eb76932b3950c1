// Invented people for the large demonstration: 150 first names, and 200 last names put together from two parts.

const FIRST_NAMES =
  `Abel Ada Adele Agnes Aida Alma Alvin Amara Amos Anika Anton Ariel Arlo Astrid Aubrey Axel Basil Beatrix
Benita Bertil Bianca Blaise Bodhi Bruno Calla Camille Carmen Casper Cecil Celia Chiara Clara Claude Cora Cosmo Cyril
Dahlia Damien Daria Delia Dinah Dorian Edith Edmund Elias Eliza Elmer Eloise Emil Enid Enzo Esme Ezra Fabian Faye Felix
Fern Fleur Flora Floyd Frida Gaia Gemma Gilda Giles Greta Gwen Hanna Harlan Hattie Hector Hedda Heidi Helga Hilda Homer
Hugo Ida Ignatius Ilse Imogen Ines Ingrid Iris Isolde Ivan Jasper Joan Jonas Josie Jude Juno Kara Kasper Kezia Klaus Lars
Laszlo Leif Lena Leopold Lila Linus Lottie Lucian Luna Mabel Magnus Maren Marlon Matilda Milo Mina Mirela Nadia Nell Nico
Nils Noor Odile Olaf Olive Omar Opal Orson Oscar Otto Paloma Percy Petra Philippa Pia Quentin Ramona Remy Rhea Roland
Rosa Rufus Sabine Selma Silvio Stella Tamar Thea Tilda Ugo Vera Vesna Wanda`.split(/\s+/);

const BEGINNINGS =
  `Alder Ash Birch Brack Calder Dun Elm Fair Glen Hart Holm Kings Lark Mill Nether Oak Quill Rook Stan Thorn`.split(
    " ",
  );
const ENDINGS = ["bury", "combe", "dale", "ford", "gate", "ham", "ley", "mere", "stead", "wick"];

const pick = <Item>(items: readonly Item[], index: number): Item => items[index % items.length]!;

/** A different name for each of the first 30,000 numbers. */
export function inventedName(index: number): { firstName: string; lastName: string } {
  const last = Math.floor(index / FIRST_NAMES.length) + index * 7;
  return {
    firstName: pick(FIRST_NAMES, index),
    lastName: pick(BEGINNINGS, last) + pick(ENDINGS, Math.floor(last / BEGINNINGS.length)),
  };
}

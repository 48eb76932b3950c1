const KEY = "velto-computer";

function newId(): string {
  const id = crypto.randomUUID();
  localStorage.setItem(KEY, id);
  return id;
}

/** Tells this computer from the member's others, also after the program has started anew. */
export const thisComputer: string = localStorage.getItem(KEY) ?? newId();

import { rewriteText } from "./rewrite-text";

type Arrange = (text: string, previous: string) => string;

const count = (text: string, accepts: RegExp) => text.split("").filter((unit) => accepts.test(unit)).length;

/** The place behind the `wanted`th meaningful character. */
function placeBehind(text: string, wanted: number, accepts: RegExp): number {
  if (wanted === count(text, accepts)) return text.length;
  let place = 0;
  for (let met = 0; met < wanted; place++) if (accepts.test(text[place]!)) met++;
  return place;
}

/** Where the meaningful character next to the caret stands; −1 for none. */
function neighbour(text: string, caret: number, isForward: boolean, accepts: RegExp): number {
  const step = isForward ? 1 : -1;
  let place = isForward ? caret : caret - 1;
  while (place >= 0 && place < text.length && !accepts.test(text[place]!)) place += step;
  return place < text.length ? place : -1;
}

/** What typing has made of a text, arranged anew, with the caret behind the same character as before. */
export function rearrange(
  typed: { text: string; caret: number },
  previous: string,
  {
    arrange,
    accepts,
    isDeletion = typed.text.length < previous.length,
    isForward = false,
  }: { arrange: Arrange; accepts: RegExp; isDeletion?: boolean; isForward?: boolean },
): { text: string; caret: number } {
  let { text, caret } = typed;
  let arranged = arrange(text, previous);
  // A hyphen taken away would come back at once: the key means the character beside it.
  if (isDeletion && arranged === previous) {
    const place = neighbour(text, caret, isForward, accepts);
    if (place === -1) return { text: previous, caret };
    text = text.slice(0, place) + text.slice(place + 1);
    caret = place;
    arranged = arrange(text, previous);
  }
  if (arranged === text) return { text, caret };
  // What the arrangement leaves out stands at the front, such as the country's digit.
  const dropped = count(text, accepts) - count(arranged, accepts);
  const wanted = Math.max(0, count(text.slice(0, caret), accepts) - dropped);
  return { text: arranged, caret: placeBehind(arranged, wanted, accepts) };
}

/** What typing has left in an input for a moment, before it was arranged: Ctrl+Z mustn't stop there. */
const halfway = new WeakMap<HTMLInputElement, Set<string>>();

function isHalfway(input: HTMLInputElement): boolean {
  return halfway.get(input)?.has(input.value) ?? false;
}

/** The same for an input that has just been typed into. What is being composed stays as it is until it is finished. */
export function arrangeTyped(
  input: HTMLInputElement,
  previous: string,
  event: Event,
  arrange: Arrange,
  accepts = /\d/,
): void {
  const { isComposing = false, inputType = "" } = event instanceof InputEvent ? event : {};
  if (isComposing) return;
  if (inputType.startsWith("history")) {
    const goOn = inputType === "historyUndo" ? "undo" : "redo";
    // Within the event of the first step the browser would mix up the order of the two.
    if (isHalfway(input)) setTimeout(() => isHalfway(input) && document.execCommand(goOn));
    return;
  }
  const typed = { text: input.value, caret: input.selectionStart ?? input.value.length };
  const { text, caret } = rearrange(typed, previous, {
    arrange,
    accepts,
    // The same amount pasted without its sign is shorter, too.
    isDeletion: inputType.startsWith("delete"),
    isForward: inputType.endsWith("Forward"),
  });
  if (text === input.value) return;
  halfway.set(input, (halfway.get(input) ?? new Set()).add(input.value));
  rewriteText(input, text);
  input.setSelectionRange(caret, caret);
}

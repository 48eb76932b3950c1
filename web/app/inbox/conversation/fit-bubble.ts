import { layout, measureLineStats, type PreparedText, prepare } from "@chenglou/pretext";

/** The narrowest width at which the text has no more lines than at the largest. */
function narrowest(text: PreparedText, largest: number): number {
  const lines = layout(text, largest, 1).lineCount;
  let [low, high] = [1, Math.ceil(largest)];
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (layout(text, middle, 1).lineCount <= lines) high = middle;
    else low = middle + 1;
  }
  return Math.min(largest, Math.ceil(measureLineStats(text, low).maxLineWidth));
}

const pixels = (value: string) => Number.parseFloat(value) || 0;

interface Bubble {
  container: HTMLElement;
  fit: () => void;
}

/**
 * The bubbles of one entry change their width together, so one of them is observed for all: the browser checks each
 * observed element in every frame, and a thread may have thousands.
 */
class FittedTogether {
  readonly #bubbles = new Map<HTMLElement, Bubble>();
  #watched: HTMLElement | undefined;
  #width = 0;
  // Styles are already computed when the observer reports sizes. Read earlier, they would be computed for the whole
  // thread once more.
  readonly #observer = new ResizeObserver((entries) => {
    const told = new Set(entries.map(({ target }) => target));
    const width = this.#watched?.clientWidth ?? 0;
    const isOther = width !== this.#width;
    this.#width = width;
    for (const { container, fit } of this.#bubbles.values()) if (isOther || told.has(container)) fit();
    for (const container of told) if (container !== this.#watched) this.#observer.unobserve(container);
  });

  add(box: HTMLElement, bubble: Bubble): void {
    this.#bubbles.set(box, bubble);
    // Until the first size is reported, all bubbles wait for it.
    if (this.#watched && this.#width === 0) return;
    this.#watched ??= bubble.container;
    this.#observer.observe(bubble.container);
  }

  remove(box: HTMLElement): void {
    const container = this.#bubbles.get(box)?.container;
    this.#bubbles.delete(box);
    const rest = Array.from(this.#bubbles.values(), (other) => other.container);
    if (!container || rest.includes(container)) return;
    this.#observer.unobserve(container);
    if (container !== this.#watched) return;
    this.#watched = rest[0];
    if (this.#watched) this.#observer.observe(this.#watched);
  }
}

const entries = new WeakMap<Element, FittedTogether>();

/** Takes the empty space out of a bubble of several lines, and keeps it out while the window changes. */
export function fitBubble(box: HTMLElement, body: string): () => void {
  const bubble = box.closest<HTMLElement>("[data-slot=bubble]");
  const container = box.closest<HTMLElement>("[data-slot=bubble-group]");
  if (!bubble || !container) return () => {};
  const entry = box.closest("[data-slot=message-scroller-item]") ?? container;
  let text: PreparedText | "loading" | undefined;
  let last = "";
  const adjust = () => {
    if (!text || text === "loading") return;
    const width = container.clientWidth;
    const style = getComputedStyle(box);
    const insets = [style.paddingLeft, style.paddingRight, style.borderLeftWidth, style.borderRightWidth]
      .map(pixels)
      .reduce((sum, inset) => sum + inset, 0);
    if (last === `${width} ${insets}`) return;
    last = `${width} ${insets}`;
    const { maxWidth } = getComputedStyle(bubble);
    const limit = maxWidth.endsWith("%")
      ? (width * pixels(maxWidth)) / 100
      : Math.min(width, pixels(maxWidth) || width);
    box.style.width = `${narrowest(text, Math.max(1, limit - insets)) + insets}px`;
  };
  const fit = () => {
    if (text) return adjust();
    text = "loading";
    const { fontStyle, fontWeight, fontSize, fontFamily, letterSpacing } = getComputedStyle(box);
    const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
    const measure = () => {
      if (isOver) return;
      text = prepare(body, font, { whiteSpace: "pre-wrap", letterSpacing: pixels(letterSpacing) });
      adjust();
    };
    void document.fonts.load(font, body).then(measure, measure);
  };
  let isOver = false;
  const together = entries.get(entry) ?? new FittedTogether();
  entries.set(entry, together);
  together.add(box, { container, fit });
  return () => {
    isOver = true;
    together.remove(box);
    box.style.width = "";
  };
}

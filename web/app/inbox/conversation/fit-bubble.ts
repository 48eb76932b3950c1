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

/** Takes the empty space out of a bubble of several lines, and keeps it out while the window changes. */
export function fitBubble(box: HTMLElement, body: string): () => void {
  const bubble = box.closest<HTMLElement>("[data-slot=bubble]");
  const container = box.closest<HTMLElement>("[data-slot=bubble-group]");
  if (!bubble || !container) return () => {};
  let text: PreparedText | "loading" | undefined;
  let last = "";
  const fit = () => {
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
  // Styles are at hand when sizes are told. Asked for earlier, they would be worked out for the whole thread once more.
  const observer = new ResizeObserver(() => {
    if (text) return fit();
    text = "loading";
    const { fontStyle, fontWeight, fontSize, fontFamily, letterSpacing } = getComputedStyle(box);
    const font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
    const measure = () => {
      if (isOver) return;
      text = prepare(body, font, { whiteSpace: "pre-wrap", letterSpacing: pixels(letterSpacing) });
      fit();
    };
    void document.fonts.load(font, body).then(measure, measure);
  });
  let isOver = false;
  observer.observe(container);
  return () => {
    isOver = true;
    observer.disconnect();
    box.style.width = "";
  };
}

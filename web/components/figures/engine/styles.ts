/** Timing of the colour changes, as the control points of a cubic curve. */
export const EASE = [0.5, 0, 0.1, 1] as const;

const KEYS = ["plate", "hi", "edge", "mid", "lo"] as const;
type Palette = Record<(typeof KEYS)[number], string>;

export const LIGHT: Palette = { plate: "#ffffff", hi: "#232327", edge: "#a4a4ac", mid: "#c3c3c9", lo: "#e0e0e4" };
export const DARK: Palette = { plate: "#08090a", hi: "#d0d6e0", edge: "#5b5d64", mid: "#3e3e44", lo: "#29292d" };

const HOST = "[data-hairline]";
const SVG = `${HOST}>svg`;

/** Without specificity, so that a page's own rules always win and later rules here win over earlier ones. */
const rule = (selector: string, declarations: string) => `:where(${selector}){${declarations}}`;
const colours = (value: (key: keyof Palette) => string) =>
  KEYS.map((key) => `--hl-${key}:var(--hairline-${key},${value(key)})`).join(";");
const easing = `260ms cubic-bezier(${EASE.join(",")})`;

/** The figures' stylesheet; `lightDark` lets the colours follow the page's colour scheme. */
export function css(lightDark: boolean): string {
  return [
    rule(
      HOST,
      "display:block;position:relative;aspect-ratio:5/4;touch-action:pan-y;-webkit-user-select:none;user-select:none;" +
        `--hl-sw:var(--hairline-stroke,0.9);${colours((key) => LIGHT[key])}`,
    ),
    lightDark
      ? rule(
          HOST,
          colours((key) => `light-dark(${LIGHT[key]},${DARK[key]})`),
        )
      : "",
    rule(
      `.dark ${HOST},[data-theme=dark] ${HOST}`,
      colours((key) => DARK[key]),
    ),
    rule(
      `${HOST}[data-hairline-theme=light]`,
      colours((key) => LIGHT[key]),
    ),
    rule(
      `${HOST}[data-hairline-theme=dark]`,
      colours((key) => DARK[key]),
    ),
    rule(`${HOST}:focus-visible`, "outline:1.5px solid var(--hl-hi);outline-offset:2px"),
    rule(SVG, "position:absolute;inset:0;width:100%;height:100%;display:block"),
    rule(
      `${HOST}>[data-hairline-live]`,
      "position:absolute;width:1px;height:1px;margin:-1px;padding:0;border:0;overflow:hidden;clip-path:inset(50%);" +
        "white-space:nowrap",
    ),
    rule(
      ["path", "polygon", "ellipse", "line"].map((shape) => `${SVG} ${shape}`).join(),
      "fill:var(--hl-plate);stroke:var(--hl-mid);stroke-width:var(--hl-sw);vector-effect:non-scaling-stroke;" +
        `stroke-linejoin:round;stroke-linecap:round;transition:stroke ${easing}`,
    ),
    rule(`${SVG} .nf`, "fill:none"),
    rule(`${SVG} .fo`, "stroke:none"),
    rule(`${SVG} .sil`, "stroke:var(--hl-edge)"),
    rule(`${SVG} .hi`, "stroke:var(--hl-hi)"),
    rule(`${SVG} .lo`, "stroke:var(--hl-lo)"),
    rule(`${SVG} .dash`, "stroke-dasharray:1 3"),
    rule(`${SVG} .dot`, `stroke:none;fill:var(--hl-hi);transition:fill ${easing}`),
    rule(`${SVG} .dot.m`, "fill:var(--hl-edge)"),
    rule(`${SVG} .dot.off`, "fill:var(--hl-lo)"),
    rule(`${SVG} .ghost path`, "fill:none;stroke:var(--hl-mid)"),
  ].join("");
}

const styled = new WeakSet<Document | ShadowRoot>();

function adopt(root: Document | ShadowRoot, window: (Window & typeof globalThis) | null, text: string): boolean {
  if (!window || !("adoptedStyleSheets" in root)) return false;
  try {
    const sheet = new window.CSSStyleSheet();
    sheet.replaceSync(text);
    root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];
    return true;
  } catch {
    return false;
  }
}

/** Gives a document or shadow root the figures' stylesheet, once. */
export function inject(root: Document | ShadowRoot): void {
  if (styled.has(root)) return;
  styled.add(root);
  const page = root.nodeType === Node.DOCUMENT_NODE ? (root as Document) : (root.ownerDocument ?? document);
  const window = page.defaultView;
  const text = css(window?.CSS?.supports?.("color", "light-dark(#fff,#000)") ?? false);
  if (adopt(root, window, text)) return;
  const style = page.createElement("style");
  style.dataset.hairlineStyle = "";
  style.textContent = text;
  (root === page ? (page.head ?? page.documentElement) : root).append(style);
}

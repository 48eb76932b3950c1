import mermaid from "mermaid";

export interface Drawing {
  /** An address with the whole picture in it. */
  source: string;
  width: number;
  height: number;
}

let count = 0;
let earlier: Promise<unknown> = Promise.resolve();

/** Diagrams are drawn one after another, since the theme is set for all of them. */
export function drawDiagram(code: string, theme: "neutral" | "dark"): Promise<Drawing> {
  const drawn = earlier.then(async () => {
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: "strict",
      suppressErrorRendering: true,
      theme,
      // A picture can't use the page's own fonts, nor HTML.
      fontFamily: "sans-serif",
      htmlLabels: false,
    });
    const { svg } = await mermaid.render(`diagram-${++count}`, code);
    const [, width, height] = /viewBox="\S+ \S+ (\S+) (\S+)"/.exec(svg)!;
    return { source: `data:image/svg+xml,${encodeURIComponent(svg)}`, width: Number(width), height: Number(height) };
  });
  earlier = drawn.catch(() => {});
  return drawn;
}

import type { Mermaid } from "mermaid";
// oxlint-disable-next-line import/default -- the address of the built file
import engineAddress from "./diagram-engine.worker?worker&url";

export interface Drawing {
  /** An address with the whole picture in it. */
  source: string;
  width: number;
  height: number;
}

/**
 * The engine fetches the pictures and styles that a diagram names, and their addresses could carry what the text knows to
 * somebody else. So it works in a frame which lets nothing be fetched but its own code.
 */
const POLICY = "default-src 'none'; script-src 'self'; style-src 'unsafe-inline'";

function openEngine(): Promise<Mermaid> {
  const frame = document.createElement("iframe");
  frame.srcdoc = `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><script type="module" src="${engineAddress}"></script>`;
  frame.inert = true;
  // Letters have a size only where they are laid out.
  frame.style.cssText = "position:fixed;visibility:hidden;width:1000px;height:1000px";
  return new Promise((resolve) => {
    frame.onload = () => resolve((frame.contentWindow as unknown as { mermaid: Mermaid }).mermaid);
    document.body.append(frame);
  });
}

/** A larger diagram could keep the window busy for minutes, and couldn't be read anyway. */
const MOST_LINES = 100;
const MOST_EDGES = 150;

let engine: Promise<Mermaid> | undefined;
let count = 0;
let earlier: Promise<unknown> = Promise.resolve();

/** Diagrams are drawn one after another, since the theme is set for all of them. */
export function drawDiagram(code: string, theme: "neutral" | "dark"): Promise<Drawing> {
  const drawn = earlier.then(async () => {
    if (code.split("\n").length > MOST_LINES) throw new Error("The diagram is too large.");
    const mermaid = await (engine ??= openEngine());
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: "strict",
      maxEdges: MOST_EDGES,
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

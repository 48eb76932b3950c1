import mermaid from "mermaid";

// Runs in the frame that `draw-diagram.ts` opens, which finds it there.
Object.assign(window, { mermaid });

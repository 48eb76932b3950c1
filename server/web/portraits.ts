/** A drawn face in a few strokes, as an address of its own. */
function portrait(ground: string, hair: string, skin: string, clothes: string): string {
  const svg =
    `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 32 32'><path fill='${ground}' d='M0 0h32v32H0z'/>` +
    `<path fill='${hair}' d='M8 23V13a8 8 0 0 1 16 0v10z'/><path fill='${skin}' d='M13 17h6v8h-6z'/>` +
    `<circle cx='16' cy='14' r='5.5' fill='${skin}'/>` +
    `<path fill='${hair}' d='M10 13q6-1 8-5 2 4 4 5l-1-6-5-2-5 2z'/>` +
    `<path fill='${clothes}' d='M5 32q1-8 8-9 3 3 6 0 7 1 8 9z'/></svg>`;
  return `data:image/svg+xml,${svg.replace(/[<>#]/g, encodeURIComponent)}`;
}

/** Of two people of the demo organisation; all others show their initials. */
export const nora = portrait("#cfe3dc", "#5b3a29", "#f0c9a8", "#2f6f5e");
export const priya = portrait("#f1dcc4", "#1f1a1d", "#b97f5a", "#8a3b52");

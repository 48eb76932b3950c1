export const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/** Resolves with what the function finds, looking once a frame. */
export async function appears<Found>(find: () => Found | null | undefined): Promise<Found> {
  for (;;) {
    const found = find();
    if (found) return found;
    await nextFrame();
  }
}

/** The picture of a page, once it is drawn. */
export const drawnPage = (selector: string) =>
  appears(() => [...document.querySelectorAll<HTMLCanvasElement>(`${selector} canvas`)].find(({ width }) => width));

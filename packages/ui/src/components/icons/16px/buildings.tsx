/*
 * The lower building starts from the taller one's wall at x 13.5, above shared ground.
 */
import { createIcon, line } from "../create-icon";

export const Buildings16 = createIcon(
  "Buildings16",
  { title: "Buildings", sized: true },
  line("M4 20V6a2 2 0 0 1 2-2h5.5a2 2 0 0 1 2 2v14M13.5 10H18a2 2 0 0 1 2 2v8M2.5 20h19M8 8.5h1.5M8 12.5h1.5"),
);

import { createIcon, line } from "../create-icon";

export const ThumbsUp16 = createIcon(
  "ThumbsUp16",
  { title: "Thumbs up", sized: true },
  line("M7 11l3.7-7.2A2.4 2.4 0 0 1 14 6.1V9.5h4.3a2 2 0 0 1 2 2.35L19.1 18a2.5 2.5 0 0 1-2.45 2H7ZM7 11H4v9h3Z"),
);

import { createIcon, line } from "../create-icon";

export const ThumbsDown16 = createIcon(
  "ThumbsDown16",
  { title: "Thumbs down", sized: true },
  line(
    "M7 13L10.7 20.2A2.4 2.4 0 0 0 14 17.9V14.5H18.3A2 2 0 0 0 20.3 12.15L19.1 6A2.5 2.5 0 0 0 16.65 4H7ZM7 13H4V4H7Z",
  ),
);

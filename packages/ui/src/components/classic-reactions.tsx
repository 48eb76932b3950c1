import { createIcon, type Icon, line, solid } from "./icons/create-icon";

const CIRCLE = "M12 2a10 10 0 1 1 0 20 10 10 0 0 1 0-20Z";

const dotAt = (x: number, y: number, r: number) =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0Z`;

const Like = createIcon(
  "Like",
  {},
  solid(
    "M8.5 10.2l3.6-7.3c.2-.5.7-.8 1.3-.7a2.9 2.9 0 0 1 2.3 3.5l-.6 2.9h3.6a2.8 2.8 0 0 1 2.7 3.4l-1.4 6.4A3.3 3.3 0 0 1 16.8 21H8.5Z",
  ),
  solid("M3.6 10.2h2.9V21H3.6a1.6 1.6 0 0 1-1.6-1.6v-7.6a1.6 1.6 0 0 1 1.6-1.6Z"),
);

const Dislike = createIcon(
  "Dislike",
  {},
  solid(
    "M8.5 13.8l3.6 7.3c.2.5.7.8 1.3.7a2.9 2.9 0 0 0 2.3-3.5l-.6-2.9h3.6a2.8 2.8 0 0 0 2.7-3.4l-1.4-6.4A3.3 3.3 0 0 0 16.8 3H8.5Z",
  ),
  solid("M3.6 13.8h2.9V3H3.6a1.6 1.6 0 0 0-1.6 1.6v7.6a1.6 1.6 0 0 0 1.6 1.6Z"),
);

const Emphasize = createIcon(
  "Emphasize",
  {},
  solid(
    `${CIRCLE}M12 6.2a1.2 1.2 0 0 0-1.2 1.3l.3 5.2a.9.9 0 0 0 1.8 0l.3-5.2A1.2 1.2 0 0 0 12 6.2Z${dotAt(12, 16.6, 1.3)}`,
  ),
);

const Laugh = createIcon(
  "Laugh",
  {},
  solid(
    `${CIRCLE}M7.2 13h9.6a.6.6 0 0 1 .6.7 5.45 5.45 0 0 1-10.8 0 .6.6 0 0 1 .6-.7Z${dotAt(8.7, 9, 1.35)}${dotAt(15.3, 9, 1.35)}`,
  ),
);

const Love = createIcon(
  "Love",
  {},
  solid(
    "M12 20.8c-.4 0-.8-.1-1.1-.4C6.2 16.8 2 13.4 2 8.9 2 5.8 4.4 3.5 7.3 3.5c1.9 0 3.6.9 4.7 2.4 1.1-1.5 2.8-2.4 4.7-2.4C19.6 3.5 22 5.8 22 8.9c0 4.5-4.2 7.9-8.9 11.5-.3.3-.7.4-1.1.4Z",
  ),
);

const Question = createIcon(
  "Question",
  {},
  line("M7.8 8.3a4.2 4.2 0 1 1 6.6 3.5c-1.4.9-2.4 1.6-2.4 3.4", { strokeWidth: 3.2 }),
  solid(dotAt(12, 19.6, 1.9)),
);

/** The six reactions that every phone knows, by the names under which messages carry them. */
export const classicReactionIcons = {
  love: Love,
  like: Like,
  dislike: Dislike,
  laugh: Laugh,
  emphasize: Emphasize,
  question: Question,
} satisfies Record<string, Icon>;

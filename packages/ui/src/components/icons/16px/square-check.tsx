import { createIcon, solid } from "../create-icon";

export const SquareCheck16 = createIcon(
  "SquareCheck16",
  {},
  solid(
    "M17 3H7A4 4 0 0 0 3 7V17A4 4 0 0 0 7 21H17A4 4 0 0 0 21 17V7A4 4 0 0 0 17 3ZM5.59 5.59A1.95 1.95 0 0 1 7 5H17A2 2 0 0 1 19 7V17A2 2 0 0 1 17 19H7A2 2 0 0 1 5 17V7A1.95 1.95 0 0 1 5.59 5.59ZM8.71 11.79L10.75 13.83L15.24 8.65A1 1 0 0 1 16.76 9.95L11.56 15.95A1 1 0 0 1 10.09 16.01L7.29 13.21A1 1 0 0 1 8.71 11.79Z",
  ),
);

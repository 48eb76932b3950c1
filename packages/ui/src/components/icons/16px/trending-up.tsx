import { createIcon, solid } from "../create-icon";

export const TrendingUp16 = createIcon(
  "TrendingUp16",
  {},
  solid(
    "M14.5 6.5H20.5A1 1 0 0 1 21.5 7.5V13.5A1 1 0 0 1 19.5 13.5V10.01L14.23 15.68A1 1 0 0 1 12.79 15.71L9.5 12.41L4.21 17.71A1 1 0 1 1 2.79 16.29L8.79 10.29A1 1 0 0 1 10.21 10.29L13.47 13.56L18.17 8.5H14.5A1 1 0 0 1 14.5 6.5Z",
  ),
);

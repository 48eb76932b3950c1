import { createIcon, solid } from "../create-icon";

export const StepForward16 = createIcon(
  "StepForward16",
  {},
  solid(
    "M16.21 3.79L20.71 8.29A1 1 0 0 1 20.71 9.71L16.21 14.21A1 1 0 1 1 14.79 12.79L17.59 10H9.5A4 4 0 0 0 9.5 18H16A1 1 0 0 1 16 20H9.5A6 6 0 0 1 9.5 8H17.59L14.79 5.21A1 1 0 1 1 16.21 3.79Z",
  ),
);

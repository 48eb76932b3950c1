import { createIcon, solid } from "../create-icon";

export const Scissors16 = createIcon(
  "Scissors16",
  { title: "Scissors", sized: true },
  solid(
    "M6.5 3A3.5 3.5 0 0 1 9.76 7.8L12.88 10.65L19.33 4.76A1 1 0 0 1 20.67 6.24L14.36 12L20.67 17.76A1 1 0 1 1 19.33 19.24L12.88 13.35L9.76 16.2A3.5 3.5 0 1 1 4.03 15.03A3.5 3.5 0 0 1 8.52 14.63L11.4 12L8.52 9.37A3.5 3.5 0 1 1 6.5 3ZM8 6.5A1.5 1.5 0 1 1 6.5 5A1.5 1.5 0 0 1 8 6.5ZM7.73 16.64A1.5 1.5 0 1 0 7.56 18.56A1.5 1.5 0 0 0 7.73 16.64Z",
  ),
);

import { createIcon, line } from "../create-icon";

export const SparklesTwo16 = createIcon(
  "SparklesTwo16",
  { sized: true },
  line("M10 6Q11.88 11.63 17.5 13.5Q11.88 15.38 10 21Q8.13 15.38 2.5 13.5Q8.13 11.63 10 6ZM18.5 3v5M16 5.5h5"),
);

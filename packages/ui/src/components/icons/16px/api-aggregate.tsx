import { createIcon, line } from "../create-icon";

export const ApiAggregate16 = createIcon(
  "ApiAggregate16",
  { sized: true },
  line(
    "M12 3.75a3 3 0 1 1 0 6 3 3 0 0 1 0-6ZM6.5 13.5a3 3 0 1 1 0 6 3 3 0 0 1 0-6ZM17.5 13.5a3 3 0 1 1 0 6 3 3 0 0 1 0-6Z",
  ),
);

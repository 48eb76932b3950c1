import { createIcon, line } from "../create-icon";

export const TelephoneOff16 = createIcon(
  "TelephoneOff16",
  { title: "Telephone off", sized: true },
  line(
    "M8.3 4H6a2 2 0 0 0-2 2.2C4.7 13.7 10.3 19.3 17.8 20a2 2 0 0 0 2.2-2v-2.3a2 2 0 0 0-1.3-1.9l-2.3-.8a2 2 0 0 0-2.1 .5l-.7 .7a12.5 12.5 0 0 1-3.8-3.8l.7-.7a2 2 0 0 0 .5-2.1l-.8-2.3A2 2 0 0 0 8.3 4ZM20 4 4 20",
  ),
);

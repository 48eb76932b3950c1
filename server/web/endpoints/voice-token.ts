import { notYet, refuse, type Endpoint } from "../endpoint";

export const voiceToken: Endpoint<"voiceToken"> = () => refuse(501, notYet("Calls"));

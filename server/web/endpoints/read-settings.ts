import type { Endpoint } from "../endpoint";

/** Screens ask first whether settings can be reached at all. */
export const readSettings: Endpoint<"readSettings"> = () => ({});

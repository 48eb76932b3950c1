import type { Endpoint } from "../endpoint";

/** Written in by the build, here and in the pages. */
export const release: Endpoint<"release"> = () => ({ release: process.env.VELTO_RELEASE });

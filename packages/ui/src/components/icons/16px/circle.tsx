/*
 * Has no path of its own; its outline comes from the shared CIRCLE shape.
 */
import { createIcon } from "../create-icon";
import { CIRCLE } from "../twin-shapes";

export const Circle = createIcon("Circle", { sized: true }, CIRCLE);

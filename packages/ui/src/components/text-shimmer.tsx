import { createPart } from "../lib/parts/create-part";
import "./text-shimmer.css";

/** Says what goes on, for as long as it does. */
export const TextShimmer = createPart("TextShimmer", "span", "text-shimmer", "text-shimmer");

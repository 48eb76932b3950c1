// A block whose size the caller gives. Where sample content can give it, take `skeleton`.
import { createPart } from "../lib/parts/create-part";

/** A pulsing block in the place of something that loads; the caller gives its size. */
export const Skeleton = createPart("Skeleton", "div", "skeleton", "animate-skeleton rounded-md bg-skeleton");

import { createMathPlugin } from "@streamdown/math";
import "katex/dist/katex.min.css";

/** A single dollar sign stays money. */
export const math = createMathPlugin({ singleDollarTextMath: false });

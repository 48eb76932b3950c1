export type PartState = "empty" | "resolved" | "ambiguous" | "invalid";

/** One piece of a reading. */
export interface ParsedPart<Value> {
  value: Value | null;
  state: PartState;
  /** Read from the text, or predicted by the model. */
  source: "parser" | "mox";
  confidence: number | null;
  probability: number | null;
}

export const localPart = <Value>(value: Value | null, state?: PartState): ParsedPart<Value> => ({
  value,
  state: state ?? (value === null ? "empty" : "resolved"),
  source: "parser",
  confidence: value === null ? null : 1,
  probability: null,
});

export interface Prediction<Value> {
  value: Value | null;
  probability: number | null;
  confidence: number | null;
}

const SURE = 0.85;
const CLEAR_LEAD = 0.15;

/** Predictions fill parts that the text left empty; they never replace a part that was read. */
export function predicted<Value>(
  part: ParsedPart<Value>,
  predictions: readonly Prediction<Value>[] = [],
): ParsedPart<Value> {
  const [best, second] = predictions.toSorted((a, b) => (b.probability ?? 0) - (a.probability ?? 0));
  if (part.state !== "empty" || !best) return part;
  const { value, probability, confidence } = best;
  const decisive =
    value !== null &&
    probability !== null &&
    probability >= SURE &&
    probability - (second?.probability ?? 0) >= CLEAR_LEAD &&
    (confidence === null || confidence >= SURE);
  return { value, probability, confidence, source: "mox", state: decisive ? "resolved" : "ambiguous" };
}

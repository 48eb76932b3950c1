/**
 * A rule that an input breaks, as one sentence for whoever entered it. Functions pass it on to the screen, which prints
 * it. Anything else that is thrown is a fault of the program and stays in its log.
 */
export class RuleError extends Error {
  override name = "RuleError";
}

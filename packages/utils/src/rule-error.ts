/**
 * A rule that an input breaks, as one sentence for the person who entered it. Functions pass it on to the screen, which
 * prints it. All other errors are faults of the program and stay in its log.
 */
export class RuleError extends Error {
  override name = "RuleError";
}

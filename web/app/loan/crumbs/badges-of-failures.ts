import type { LoanFailure } from "./failure-details";

/** One badge a failure, or one for each of its labels; what is only worth knowing has none. */
export const badgesOf = (failures: readonly LoanFailure[]) =>
  failures
    .filter(({ result }) => result.severity !== "info")
    .flatMap((failure) => {
      const labels = failure.result.badgeLabels ?? [failure.title];
      return labels.map((label) => ({
        id: labels.length > 1 ? `${failure.id}-${label.toLowerCase()}` : failure.id,
        label,
        failure,
      }));
    });

import type { OutboundSequenceStep, SequenceChange } from "./outbound-sequences";

/**
 * The steps after one edit. Each edit names only what it is about, so that those of several people at once all stay.
 * Gives the list itself back when nothing is added or moved.
 */
export function applySequenceChange(steps: OutboundSequenceStep[], change: SequenceChange): OutboundSequenceStep[] {
  switch (change.type) {
    case "addStep":
      return steps.some(({ id }) => id === change.step.id) ? steps : [...steps, change.step];
    case "removeStep":
      return steps.filter(({ id }) => id !== change.stepId);
    case "moveStep":
      return moveStep(steps, change);
    case "editWait":
      return edit(steps, change.stepId, (step) => ({ ...step, wait: change.wait }));
    case "editEmail": {
      const { subject, body } = change;
      return edit(steps, change.stepId, (step) =>
        step.type === "email"
          ? { ...step, ...(subject !== undefined && { subject }), ...(body !== undefined && { body }) }
          : step,
      );
    }
    case "editSms":
      return edit(steps, change.stepId, (step) => (step.type === "sms" ? { ...step, body: change.body } : step));
    default:
      return change satisfies never;
  }
}

const edit = (
  steps: OutboundSequenceStep[],
  stepId: string,
  next: (step: OutboundSequenceStep) => OutboundSequenceStep,
) => steps.map((step) => (step.id === stepId ? next(step) : step));

function moveStep(
  steps: OutboundSequenceStep[],
  { stepId, targetStepId, placement }: Extract<SequenceChange, { type: "moveStep" }>,
): OutboundSequenceStep[] {
  const moved = steps.find(({ id }) => id === stepId);
  const others = steps.filter(({ id }) => id !== stepId);
  const target = others.findIndex(({ id }) => id === targetStepId);
  if (!moved || target < 0) return steps;
  const result = others.toSpliced(placement === "before" ? target : target + 1, 0, moved);
  return result.every((step, index) => step === steps[index]) ? steps : result;
}

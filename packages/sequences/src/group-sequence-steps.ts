import type { OutboundSequenceStep } from "./outbound-sequences";

const MINUTES = { minutes: 1, hours: 60, days: 1440 } as const;

type Wait = OutboundSequenceStep["wait"];

export const waitMinutes = ({ amount, unit }: Wait): number => amount * MINUTES[unit];

/** As in "1 hour" or "90 minutes". */
export const waitText = ({ amount, unit }: Wait): string => `${amount} ${amount === 1 ? unit.slice(0, -1) : unit}`;

type Outline = Pick<OutboundSequenceStep, "id" | "type" | "wait">;

interface DayGroup {
  day: number;
  steps: {
    step: Outline;
    /** Whole days stand in the headings already. */
    showWait: boolean;
  }[];
}

/** The steps by the day on which they fall. */
export function groupSequenceSteps(steps: readonly Outline[]): DayGroup[] {
  const groups: DayGroup[] = [];
  let elapsed = 0;
  for (const step of steps) {
    const minutes = waitMinutes(step.wait);
    elapsed += minutes;
    const day = Math.floor(elapsed / MINUTES.days) + 1;
    const last = groups.at(-1);
    const group = last?.day === day ? last : { day, steps: [] };
    if (group !== last) groups.push(group);
    const showWait = minutes > 0 && (minutes % MINUTES.days !== 0 || group.steps.length > 0);
    group.steps.push({ step, showWait });
  }
  return groups;
}

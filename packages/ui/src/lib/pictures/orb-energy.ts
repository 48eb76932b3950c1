// How a ring breathes. Time is in seconds everywhere.

export const ORB_STATES = ["idle", "connecting", "listening", "thinking", "speaking", "error", "disabled"] as const;
export type OrbState = (typeof ORB_STATES)[number];

/** How much of each state shows; together 1. */
export type StateWeights = Readonly<Record<OrbState, number>>;

const GONE = 0.001;

const wave = (phase: number) => 0.5 - 0.5 * Math.cos(phase);

/** The energy with which a state moves by itself, from 0 to 1. */
export function stateEnergy(state: OrbState, t: number): number {
  switch (state) {
    case "listening":
      return 0.4 + 0.32 * wave(17 * t) + 0.18 * wave(8.2 * t + 3);
    case "speaking":
      return 0.3 + 0.24 * wave(12.4 * t) + 0.16 * wave(6 * t + 1.2);
    case "thinking":
      return 0.24 + 0.2 * wave(4.8 * t);
    case "connecting":
      return 0.12 + 0.1 * wave(3.2 * t);
    case "error":
      return 0.2;
    case "idle":
    case "disabled":
      return 0;
    default:
      return state satisfies never;
  }
}

/** How fast a state comes in, a second. */
export function stateRate(state: OrbState): number {
  if (state === "idle" || state === "disabled") return 5;
  return state === "error" ? 10 : 14;
}

/** One step towards the target, the same way at any frame rate. */
export const approach = (current: number, target: number, rate: number, dt: number): number =>
  current + (target - current) * (1 - Math.exp(-rate * dt));

/** Fades the old state out while the new one comes in, so that nothing jumps. */
export function createStateMix(start: OrbState = "idle") {
  let weights = weigh((state) => (state === start ? 1 : 0));
  return {
    get weights(): StateWeights {
      return weights;
    },
    update: (current: OrbState, dt: number): void => {
      const rate = stateRate(current);
      const next = weigh((state) => {
        const weight = approach(weights[state], state === current ? 1 : 0, rate, dt);
        return state !== current && weight < GONE ? 0 : weight;
      });
      const sum = Object.values(next).reduce((all, weight) => all + weight, 0);
      weights = sum > 0 ? weigh((state) => next[state] / sum) : next;
    },
  };
}

const weigh = (weightOf: (state: OrbState) => number): StateWeights =>
  Object.fromEntries(ORB_STATES.map((state) => [state, weightOf(state)])) as StateWeights;

export const blendEnergy = (weights: StateWeights, t: number): number =>
  ORB_STATES.reduce((sum, state) => (weights[state] > 0 ? sum + weights[state] * stateEnergy(state, t) : sum), 0);

/** Rises fast and falls slowly, as ears expect it. */
export const smoothLevel = (current: number, target: number, dt: number): number =>
  approach(current, target, target > current ? 14 : 4, dt);

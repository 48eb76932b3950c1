/*
 * Samples each state's energy over time, then drives a state mix with frames of different lengths
 * to check its fades and that its weights still add up to 1.
 */
import { expect, test } from "vitest";
import { blendEnergy, createStateMix, ORB_STATES, smoothLevel, stateEnergy } from "./orb-energy";

test.each([
  ["listening", 0.4, 0.9],
  ["speaking", 0.3, 0.7],
  ["thinking", 0.24, 0.44],
  ["connecting", 0.12, 0.22],
  ["error", 0.2, 0.2],
  ["idle", 0, 0],
] as const)("%s breathes between %d and %d", (state, low, high) => {
  // Covers 80 seconds, long enough for waves of different speeds to nearly peak together.
  const energies = Array.from({ length: 4000 }, (_, step) => stateEnergy(state, step / 50));
  expect(Math.min(...energies)).toBeCloseTo(low, 1);
  expect(Math.max(...energies)).toBeCloseTo(high, 1);
});

test("a new state comes in quickly and goes slowly, whatever the frame rate", () => {
  const listenFor = (frames: number) => {
    const mix = createStateMix();
    for (let frame = 0; frame < frames; frame += 1) mix.update("listening", 0.3 / frames);
    return mix;
  };
  const [slow, fast] = [listenFor(5), listenFor(60)];
  expect(slow.weights.listening).toBeCloseTo(fast.weights.listening, 1);
  expect(fast.weights.listening).toBeGreaterThan(0.95);
  expect(ORB_STATES.reduce((sum, state) => sum + fast.weights[state], 0)).toBeCloseTo(1);
  // After 0.3 seconds at idle's rate of 5, about e^-1.5 or 0.22 of listening remains.
  for (let frame = 0; frame < 30; frame += 1) fast.update("idle", 0.01);
  expect(blendEnergy(fast.weights, 0)).toBeGreaterThan(0.05);
  // Three more seconds push the weight below the cutoff, which makes it exactly 0.
  for (let frame = 0; frame < 30; frame += 1) fast.update("idle", 0.1);
  expect(fast.weights.listening).toBe(0);
  expect(smoothLevel(0, 1, 0.1)).toBeGreaterThan(1 - smoothLevel(1, 0, 0.1));
});

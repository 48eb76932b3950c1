import { clamp, lerp } from "./iso";

let isReduced = false;

/** Follows the user's preference; only the frame loop sets it. */
export function setReducedMotion(on: boolean): void {
  isReduced = on;
}

/** Follows a target that may move at every frame. */
export type Spring = { x: number; v: number; t: number; k: number; c: number; m: number; eps: number };

export function spring(x: number, options: Partial<Pick<Spring, "k" | "c" | "m" | "eps">> = {}): Spring {
  return { x, v: 0, t: x, k: 100, c: 18, m: 1, eps: 0.01, ...options };
}

function settle(s: Spring): false {
  s.x = s.t;
  s.v = 0;
  return false;
}

/** Moves a spring on by `dt` seconds and tells whether it still moves. */
export function stepS(s: Spring, dt: number): boolean {
  if (isReduced) return settle(s);
  // Short steps keep the motion stable when a frame takes long.
  const n = Math.max(1, Math.ceil(240 * dt));
  const h = dt / n;
  for (let i = 0; i < n; i++) {
    s.v += ((-s.k * (s.x - s.t) - s.c * s.v) / s.m) * h;
    s.x += s.v * h;
  }
  return Math.abs(s.x - s.t) < s.eps && Math.abs(s.v) < 10 * s.eps ? settle(s) : true;
}

function solve(x: (u: number) => number, slope: (u: number) => number, t: number): number {
  let u = t;
  for (let round = 0; round < 8; round++) {
    const error = x(u) - t;
    const d = slope(u);
    if (Math.abs(error) < 0.000_01 || Math.abs(d) < 0.000_001) break;
    u -= error / d;
  }
  if (u >= 0 && u <= 1 && Math.abs(x(u) - t) <= 0.0001) return u;
  let [low, high] = [0, 1];
  u = t;
  for (let round = 0; round < 24; round++) {
    if (x(u) < t) low = u;
    else high = u;
    u = (low + high) / 2;
  }
  return u;
}

/** Timing curve from (0, 0) to (1, 1) with two control points. */
export function bezier(x1: number, y1: number, x2: number, y2: number): (t: number) => number {
  const curve = (p1: number, p2: number) => {
    const c = 3 * p1;
    const b = 3 * (p2 - p1) - c;
    const a = 1 - c - b;
    return {
      at: (u: number) => ((a * u + b) * u + c) * u,
      slope: (u: number) => (3 * a * u + 2 * b) * u + c,
    };
  };
  const [x, y] = [curve(x1, x2), curve(y1, y2)];
  return (t) => (t <= 0 ? 0 : t >= 1 ? 1 : y.at(solve(x.at, x.slope, t)));
}

export const EASE_LIFT = bezier(0.32, 0.72, 0, 1);

/** Goes from one value to another in a fixed time, in milliseconds. */
export type Tween = { from: number; to: number; t0: number; dur: number };

export const tween = (value: number, dur = 700): Tween => ({ from: value, to: value, t0: -1e9, dur });

export function tval(tw: Tween, now: number): number {
  return isReduced ? tw.to : lerp(tw.from, tw.to, EASE_LIFT(clamp((now - tw.t0) / tw.dur, 0, 1)));
}

/** Sends a tween elsewhere from where it is now; the way it already takes isn't begun again. */
export function tset(tw: Tween, to: number, now: number, delay = 0): void {
  if (to === tw.to) return;
  tw.from = tval(tw, now);
  tw.to = to;
  tw.t0 = now + delay;
}

export const tdone = (tw: Tween, now: number): boolean => isReduced || now >= tw.t0 + tw.dur;

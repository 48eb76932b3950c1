import { type RefObject, useEffect, useEffectEvent, useRef } from "react";
import { createStateMix, blendEnergy, type OrbState, smoothLevel } from "../lib/pictures/orb-energy";
import { watchActivity } from "../lib/browser/watch-activity";
import { useMediaQuery } from "./use-media-query";

/** A paused page must not jump ahead when it wakes. */
const LONGEST_STEP = 0.1;
/** After so many frames without a change it is enough to look now and then: each frame costs power, also a still one. */
const STILL_FRAMES = 30;
const STILL_INTERVAL_MS = 100;

/** Something that is read anew in each frame. */
export interface LiveValue {
  readonly current: number;
}

interface OrbOptions {
  state: OrbState;
  /** The real loudness from 0 to 1; without it the state breathes by itself. */
  level?: LiveValue | undefined;
  speed: number;
}

/** Writes how bright the ring is into its style, frame by frame, without drawing anything again. */
export function useOrbLevel(element: RefObject<HTMLElement | null>, { state, level, speed }: OrbOptions): void {
  const isStill = useMediaQuery("(prefers-reduced-motion: reduce)");
  const kept = useRef<{ level: number; time: number; mix?: ReturnType<typeof createStateMix> }>({ level: 0, time: 0 });
  const isLive = level !== undefined;
  const now = useEffectEvent(() => ({ state, speed: Math.max(0, speed), live: level?.current ?? -1 }));

  useEffect(() => {
    const ring = element.current;
    if (!ring) return;
    let written: string | undefined;
    let stillFrames = 0;
    const write = (value: string) => {
      stillFrames = value === written ? stillFrames + 1 : 0;
      if (stillFrames === 0) ring.style.setProperty("--orb-level", value);
      written = value;
    };
    if (isStill) return write("0");

    const orb = kept.current;
    const mix = (orb.mix ??= createStateMix(state));
    let last: number | undefined;
    let cancel: (() => void) | undefined;
    const goOn = () => {
      if (stillFrames < STILL_FRAMES) {
        const frame = requestAnimationFrame(draw);
        cancel = () => cancelAnimationFrame(frame);
      } else if (isLive) {
        const timer = setTimeout(() => draw(performance.now()), STILL_INTERVAL_MS);
        cancel = () => clearTimeout(timer);
      }
      // Without a voice it moves again only when it is drawn otherwise.
    };
    const draw = (at: number) => {
      const current = now();
      const dt = last === undefined ? 0 : Math.min(LONGEST_STEP, (at - last) / 1000);
      last = at;
      orb.time += dt * current.speed;
      mix.update(current.state, dt);
      const target = current.live >= 0 ? current.live : blendEnergy(mix.weights, orb.time);
      orb.level = smoothLevel(orb.level, target, dt);
      write(orb.level.toFixed(3));
      goOn();
    };
    const rest = () => {
      cancel?.();
      cancel = undefined;
      last = undefined;
    };
    goOn();
    const stopWatching = watchActivity(ring, (isActive) => {
      if (!isActive) rest();
      else if (!cancel) goOn();
    });
    return () => {
      rest();
      stopWatching();
    };
  }, [element, isStill, isLive, state, speed]);
}

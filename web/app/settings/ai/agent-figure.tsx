import { useId } from "react";

/** Pseudo-random numbers from 0 to 1, the same for the same text. */
function numbersFrom(seed: string): () => number {
  let state = 0;
  for (const character of seed) state = Math.imul(state ^ character.codePointAt(0)!, 0x9e3779b1);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** A small moving figure by which members recognise an agent. One line of text high. */
export function AgentFigure({ seed }: { seed: string }) {
  const id = useId();
  const next = numbersFrom(seed);
  const hue = next() * 360;
  const shapes = [1, 2, 3].map((place) => ({
    color: `oklch(${0.62 + place * 0.08} 0.17 ${hue + place * (25 + next() * 30)})`,
    x: 12 + (next() - 0.5) * 6,
    y: 4 + next() * 5,
    radius: 9 - place * 1.6,
    seconds: 5 + next() * 6,
    turns: next() > 0.5 ? "normal" : "reverse",
  }));
  return (
    <svg viewBox="0 0 24 24" aria-hidden="true" className="size-5 shrink-0">
      <clipPath id={id}>
        <circle cx="12" cy="12" r="12" />
      </clipPath>
      <g clipPath={`url(#${id})`}>
        <rect width="24" height="24" fill={`oklch(0.52 0.17 ${hue})`} />
        {shapes.map(({ color, x, y, radius, seconds, turns }) => (
          <circle
            key={color}
            cx={x}
            cy={y}
            r={radius}
            fill={color}
            className="origin-center animate-spin motion-reduce:animate-none"
            style={{ animationDuration: `${seconds}s`, animationDirection: turns }}
          />
        ))}
      </g>
    </svg>
  );
}

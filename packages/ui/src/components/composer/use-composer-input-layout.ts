import { useEffect, useLayoutEffect, useRef } from "react";

const SINGLE_LINES = 1.5;

const lengthOf = (value: string) => Number.parseFloat(value) || 0;

/** Whether text no longer fits beside the actions. */
function needsSeveralLines(input: HTMLElement, lineHeight: number, padding: number): boolean {
  if (lengthOf(getComputedStyle(input).getPropertyValue("--composer-min-rows")) > 1) return true;
  const kept = [input.style.getPropertyValue("min-height"), input.style.getPropertyPriority("min-height")] as const;
  input.style.setProperty("min-height", "0", "important");
  const height = input.scrollHeight;
  input.style.setProperty("min-height", ...kept);
  return height > SINGLE_LINES * lineHeight + padding;
}

const actionGroupsOf = (frame: HTMLElement | null) => [
  ...(frame?.querySelectorAll<HTMLElement>(
    ":scope > [data-slot=composer-actions] > [data-slot=composer-action-group]",
  ) ?? []),
];

function measure(input: HTMLElement, area: HTMLElement): void {
  const style = getComputedStyle(input);
  const lineHeight = lengthOf(style.lineHeight) || lengthOf(style.fontSize) * 1.2;
  const padding = lengthOf(style.paddingTop) + lengthOf(style.paddingBottom);
  for (const [name, value] of [
    ["--composer-line-height", lineHeight],
    ["--composer-input-padding", padding],
  ] as const)
    if (area.style.getPropertyValue(name) !== `${value}px`) area.style.setProperty(name, `${value}px`);

  const frame = input.closest<HTMLElement>("[data-slot=composer]");
  if (!frame) return;
  // Measured as a single line, whatever it is now.
  frame.removeAttribute("data-multiline");
  if (frame.dataset.layout !== "adaptive" || actionGroupsOf(frame).length === 0) return;
  frame.toggleAttribute("data-multiline", needsSeveralLines(input, lineHeight, padding));
}

/** A token is drawn now: its plain text would stand beside it. */
function hideFallbacks(tokenHosts: readonly HTMLElement[]): void {
  for (const host of tokenHosts) host.previousElementSibling?.toggleAttribute("hidden", true);
}

/** Lets the field grow by whole lines, and the actions move below it when its text needs the width. */
export function useComposerInputLayout(tokenHosts: readonly HTMLElement[]) {
  const input = useRef<HTMLElement>(null);
  const area = useRef<HTMLDivElement>(null);
  const schedule = useRef(() => {});

  useLayoutEffect(() => hideFallbacks(tokenHosts), [tokenHosts]);

  useEffect(() => {
    const field = input.current;
    if (!field) return;
    let frame = 0;
    const run = () => {
      frame = 0;
      if (!area.current) return;
      measure(field, area.current);
      // What is watched already isn't reported again.
      for (const group of actionGroupsOf(field.closest("[data-slot=composer]"))) sizes.observe(group);
    };
    const later = () => {
      frame ||= requestAnimationFrame(run);
    };
    const sizes = new ResizeObserver(later);
    schedule.current = later;
    sizes.observe(field);
    const around = field.closest("[data-slot=composer]");
    if (around) sizes.observe(around);
    field.addEventListener("input", later);
    window.addEventListener("resize", later);
    document.fonts.addEventListener("loadingdone", later);
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      field.removeEventListener("input", later);
      window.removeEventListener("resize", later);
      document.fonts.removeEventListener("loadingdone", later);
    };
  }, []);
  useEffect(() => schedule.current());

  return { inputRef: input, areaRef: area };
}

import { Field as FieldPrimitive } from "@base-ui/react/field";
import { Switch as SwitchPrimitive } from "@base-ui/react/switch";
import type { ComponentProps } from "react";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";
import type { KitColor } from "../lib/pictures/get-color-from-hex";

/** Track and its ring, thumb, the thumb's ring and shadow, while switched on. */
export const colors: Record<KitColor, string> = {
  amber:
    "[--track:var(--color-amber-400)] [--ring-on:--alpha(var(--color-amber-500)/80%)] [--thumb:var(--color-amber-950)]",
  blue: "[--track:var(--color-app-blue)] [--ring-on:--alpha(var(--app-blue-foreground)/40%)] [--thumb:white] [--thumb-ring:--alpha(var(--app-blue-foreground)/90%)] [--thumb-shadow:--alpha(var(--app-blue-muted)/20%)]",
  cyan: "[--track:var(--color-cyan-300)] [--ring-on:--alpha(var(--color-cyan-400)/80%)] [--thumb:var(--color-cyan-950)]",
  dark: "[--track:var(--color-neutral-900)] [--ring-on:--alpha(var(--color-neutral-950)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-neutral-950)/90%)] [--thumb-shadow:--alpha(black/10%)] dark:[--ring-dark:--alpha(white/15%)]",
  "dark/neutral":
    "[--track:var(--color-neutral-900)] [--ring-on:--alpha(var(--color-neutral-950)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-neutral-950)/90%)] [--thumb-shadow:--alpha(black/10%)] dark:[--track:--alpha(white/25%)] dark:[--thumb-ring:--alpha(var(--color-neutral-700)/90%)]",
  "dark/white":
    "[--track:var(--color-neutral-900)] [--ring-on:--alpha(var(--color-neutral-950)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-neutral-950)/90%)] [--thumb-shadow:--alpha(black/10%)] dark:[--track:white] dark:[--thumb:var(--color-neutral-900)] dark:[--thumb-ring:transparent]",
  emerald:
    "[--track:var(--color-emerald-500)] [--ring-on:--alpha(var(--color-emerald-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-emerald-600)/90%)] [--thumb-shadow:--alpha(var(--color-emerald-900)/20%)]",
  fuchsia:
    "[--track:var(--color-fuchsia-500)] [--ring-on:--alpha(var(--color-fuchsia-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-fuchsia-600)/90%)] [--thumb-shadow:--alpha(var(--color-fuchsia-900)/20%)]",
  green:
    "[--track:var(--color-app-green)] [--ring-on:--alpha(var(--color-green-700)/55%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-green-700)/90%)] [--thumb-shadow:--alpha(var(--color-green-900)/20%)]",
  indigo:
    "[--track:var(--color-indigo-500)] [--ring-on:--alpha(var(--primary)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--primary)/90%)] [--thumb-shadow:--alpha(var(--color-indigo-900)/20%)]",
  lime: "[--track:var(--color-lime-300)] [--ring-on:--alpha(var(--color-lime-400)/80%)] [--thumb:var(--color-lime-950)]",
  neutral:
    "[--track:var(--color-neutral-600)] [--ring-on:--alpha(var(--color-neutral-700)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-neutral-700)/90%)] [--thumb-shadow:--alpha(black/10%)]",
  orange:
    "[--track:var(--color-orange-500)] [--ring-on:--alpha(var(--color-orange-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-orange-600)/90%)] [--thumb-shadow:--alpha(var(--color-orange-900)/20%)]",
  pink: "[--track:var(--color-pink-500)] [--ring-on:--alpha(var(--color-pink-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-pink-600)/90%)] [--thumb-shadow:--alpha(var(--color-pink-900)/20%)]",
  purple:
    "[--track:var(--color-purple-500)] [--ring-on:--alpha(var(--color-purple-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-purple-600)/90%)] [--thumb-shadow:--alpha(var(--color-purple-900)/20%)]",
  red: "[--track:var(--color-red-600)] [--ring-on:--alpha(var(--color-red-700)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-red-700)/90%)] [--thumb-shadow:--alpha(var(--color-red-900)/20%)]",
  rose: "[--track:var(--color-rose-500)] [--ring-on:--alpha(var(--color-rose-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-rose-600)/90%)] [--thumb-shadow:--alpha(var(--color-rose-900)/20%)]",
  sky: "[--track:var(--color-brand-blue-dark)] [--ring-on:--alpha(var(--color-brand-blue-darker)/80%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-sky-600)/80%)] [--thumb-shadow:--alpha(var(--color-brand-blue)/20%)]",
  teal: "[--track:var(--color-teal-600)] [--ring-on:--alpha(var(--color-teal-700)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-teal-700)/90%)] [--thumb-shadow:--alpha(var(--color-teal-900)/20%)]",
  violet:
    "[--track:var(--color-violet-500)] [--ring-on:--alpha(var(--color-violet-600)/90%)] [--thumb:white] [--thumb-ring:--alpha(var(--color-violet-600)/90%)] [--thumb-shadow:--alpha(var(--color-violet-900)/20%)]",
  white:
    "[--track:white] [--ring-on:--alpha(black/15%)] [--thumb:var(--color-neutral-950)] [--thumb-shadow:--alpha(black/10%)]",
  yellow:
    "[--track:var(--color-yellow-300)] [--ring-on:--alpha(var(--color-yellow-400)/80%)] [--thumb:var(--color-yellow-950)]",
};

const TRACK = cn(
  "group/switch relative isolate inline-flex h-5 w-8 shrink-0 cursor-default rounded-full bg-secondary p-[3px] ring-1 ring-field touch-area ring-inset hover:not-data-checked:ring-field-strong dark:bg-white/5",
  "data-checked:bg-(--track) data-checked:ring-(--ring-on) dark:data-checked:bg-(--track) dark:data-checked:ring-(--ring-dark,transparent)",
  "focus-visible:outline-2 focus-visible:outline-offset-2 focus-visible:outline-ring data-disabled:opacity-50",
  "forced-colors:outline-1 forced-colors:data-checked:[--track:Highlight]",
);

const THUMB = cn(
  "pointer-events-none size-3.5 rounded-full bg-white shadow-sm ring-1 ring-black/20 transition-[translate] duration-200 ease-in-out",
  "data-checked:translate-x-3 data-checked:not-data-disabled:bg-(--thumb) data-checked:not-data-disabled:shadow-[0_1px_3px_var(--thumb-shadow,transparent)] data-checked:not-data-disabled:ring-(--thumb-ring,transparent)",
);

type Change = (checked: boolean, event: Event) => void;

export type SwitchProps = Omit<Styled<SwitchPrimitive.Root.Props>, "onChange" | "onCheckedChange"> & {
  color?: KitColor;
  /** Off when absent: the owner keeps the state. */
  checked?: boolean;
  onCheckedChange?: Change;
  /** Called in place of `onCheckedChange`. */
  onChange?: Change;
};

export function Switch({
  color = "blue",
  checked = false,
  onCheckedChange,
  onChange,
  className,
  ...props
}: SwitchProps) {
  return (
    <SwitchPrimitive.Root
      {...props}
      data-slot="control"
      data-sound="toggle"
      checked={checked}
      onCheckedChange={(next, { event }) => (onChange ?? onCheckedChange)?.(next, event)}
      className={cn(colors[color], TRACK, className)}
    >
      <SwitchPrimitive.Thumb aria-hidden="true" className={THUMB} />
    </SwitchPrimitive.Root>
  );
}

/** Label and description on the left, the switch on the right. */
export function SwitchField({ className, ...props }: Styled<FieldPrimitive.Root.Props>) {
  return (
    <FieldPrimitive.Root
      data-slot="field"
      className={cn(
        "grid grid-cols-[1fr_auto] gap-x-6 gap-y-1 *:data-[slot=control]:col-start-2 *:data-[slot=control]:self-center *:data-[slot=description]:col-start-1 *:data-[slot=description]:row-start-2 *:data-[slot=label]:col-start-1 *:data-[slot=label]:row-start-1 *:data-[slot=label]:justify-self-start *:data-[slot=label]:font-medium has-data-[slot=description]:*:data-[slot=control]:row-span-2",
        className,
      )}
      {...props}
    />
  );
}

/** Switches below each other, with more air where they are described. */
export function SwitchGroup({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="control"
      className={cn(
        "flex flex-col gap-(--list-gap) [--list-gap:0.75rem] has-data-[slot=description]:[--list-gap:1.5rem] not-has-data-[slot=description]:**:data-[slot=label]:font-normal",
        className,
      )}
      {...props}
    />
  );
}

import { Meter as MeterPrimitive } from "@base-ui/react/meter";
import { cn } from "../lib/parts/cn";
import { dressPart, type Styled } from "../lib/parts/create-part";

const MeterRoot = dressPart(
  "Meter.Root",
  MeterPrimitive.Root,
  "meter",
  "grid w-full grid-cols-[auto_auto] gap-x-3 gap-y-1 *:max-w-full",
);

const MeterLabel = dressPart("Meter.Label", MeterPrimitive.Label, "meter-label", "min-w-0 justify-self-start truncate");

const MeterValue = dressPart(
  "Meter.Value",
  MeterPrimitive.Value,
  "meter-value",
  "min-w-0 justify-self-end truncate font-mono tabular-nums",
);

function MeterTrack({ className, ...props }: Styled<MeterPrimitive.Track.Props>) {
  return (
    <MeterPrimitive.Track
      data-slot="meter-track"
      className={cn("col-span-2 h-1 overflow-hidden rounded-full bg-input", className)}
      {...props}
    >
      <MeterPrimitive.Indicator className="rounded-full bg-primary transition-all duration-500 motion-reduce:transition-none" />
    </MeterPrimitive.Track>
  );
}

/** How much of something is used: its name and value over a bar. For work that advances take `progress`. */
export const Meter = { Root: MeterRoot, Label: MeterLabel, Value: MeterValue, Track: MeterTrack };

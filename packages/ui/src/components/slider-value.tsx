import { Slider as SliderPrimitive } from "@base-ui/react/slider";
import { dressPart } from "../lib/parts/create-part";

/** The slider's value as text; it stands inside the slider. */
export const SliderValue = dressPart(
  "SliderValue",
  SliderPrimitive.Value,
  "slider-value",
  "flex justify-end text-sm tabular-nums",
);

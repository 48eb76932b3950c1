import { Autocomplete as AutocompletePrimitive } from "@base-ui/react/autocomplete";
import { dressPart, type Styled } from "../lib/parts/create-part";
import { Input as KitInput, type InputProps } from "./input";

/** The kit's own frame and sizes around the input that the list belongs to. */
function Input({
  size,
  variant,
  unstyled,
  className,
  ...props
}: Styled<AutocompletePrimitive.Input.Props> & InputProps) {
  return (
    <AutocompletePrimitive.Input
      render={<KitInput nativeInput {...{ size, variant, unstyled, className }} />}
      {...(props as AutocompletePrimitive.Input.Props)}
    />
  );
}

function Positioner({ align = "start", sideOffset = 4, ...props }: AutocompletePrimitive.Positioner.Props) {
  return <AutocompletePrimitive.Positioner className="z-50 outline-none" {...{ align, sideOffset }} {...props} />;
}

/** A text field that suggests what to type. */
export const Autocomplete = {
  Root: AutocompletePrimitive.Root,
  Input,
  Portal: AutocompletePrimitive.Portal,
  Positioner,
  Popup: dressPart(
    "Autocomplete.Popup",
    AutocompletePrimitive.Popup,
    "autocomplete-popup",
    "max-h-[min(24rem,var(--available-height))] w-(--anchor-width) origin-(--transform-origin) overflow-y-auto rounded-xl bg-popover p-1 text-sm text-popover-foreground shadow-lg ring-1 ring-foreground/10 transition-[scale,opacity] duration-100 ease-kit data-empty:hidden data-ending-style:scale-95 data-ending-style:opacity-0 data-starting-style:scale-95 data-starting-style:opacity-0",
  ),
  List: dressPart("Autocomplete.List", AutocompletePrimitive.List, "autocomplete-list", "outline-none"),
  Item: dressPart(
    "Autocomplete.Item",
    AutocompletePrimitive.Item,
    "autocomplete-item",
    "grid min-h-7 cursor-default grid-cols-[1rem_minmax(0,1fr)] items-center gap-2 truncate rounded-lg px-2 py-1 outline-none select-none data-highlighted:bg-accent *:not-[svg]:col-start-2 *:not-[svg]:truncate [&>svg]:size-4 [&>svg]:text-muted-foreground",
  ),
  Status: dressPart(
    "Autocomplete.Status",
    AutocompletePrimitive.Status,
    "autocomplete-status",
    "px-2 py-1.5 text-muted-foreground empty:hidden",
  ),
};

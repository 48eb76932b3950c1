// The dialog of screens: a card in a wide window, a sheet in a narrow one. `card-dialog` stays a card in any window.
import { Drawer as DrawerPrimitive } from "@base-ui/react/drawer";
import { mergeProps } from "@base-ui/react/merge-props";
import { type ComponentProps, type ComponentType, createContext, createElement, type SyntheticEvent, use } from "react";
import { useSteadyLook } from "../hooks/use-steady-look";
import { TypedGuardContext, useTypedGuard, useTypedMarks } from "../hooks/use-typed-guard";
import { cn } from "../lib/parts/cn";
import * as Wide from "./card-dialog";
import * as Narrow from "./drawer";

/** Whether the window is too narrow for a card, as decided by the dialog around the parts. */
export const MobileDialogContext = createContext(false);

export type DialogProps<Payload> = Narrow.DrawerProps<Payload>;

/** A sheet is closed by a stray press as easily as a card is. */
function SheetRoot<Payload>({ onOpenChange, ...props }: DialogProps<Payload>) {
  const [guard, change] = useTypedGuard(onOpenChange);
  return (
    <TypedGuardContext value={guard}>
      <Narrow.Drawer {...props} onOpenChange={change} />
    </TypedGuardContext>
  );
}

export function Dialog<Payload>(props: DialogProps<Payload>) {
  const [narrow, root] = useSteadyLook("max-md", props);
  return (
    <MobileDialogContext value={narrow}>
      {narrow ? <SheetRoot {...props} {...root} /> : <Wide.DialogRoot {...props} {...root} />}
    </MobileDialogContext>
  );
}

/** Opens a `Dialog` from anywhere, with something to show in it. */
export const createDialogHandle = Narrow.createDrawerHandle;

function responsivePart<Props extends object>(
  name: string,
  wide: ComponentType<Props>,
  narrow: ComponentType<Props>,
): ComponentType<Props> {
  const Part = (props: Props) => createElement(use(MobileDialogContext) ? narrow : wide, props);
  Part.displayName = name;
  return Part;
}

export type DialogPopupProps = Omit<Wide.DialogPopupProps, "fullHeight">;

function Sheet({ noClose, children, ...props }: Omit<DialogPopupProps, "size">) {
  const marks = useTypedMarks();
  return (
    <DrawerPrimitive.VirtualKeyboardProvider>
      <Narrow.DrawerPopup
        showCloseButton={!noClose}
        {...mergeProps<typeof Narrow.DrawerPopup>(marks, props as Narrow.DrawerPopupProps)}
      >
        {children}
        <Wide.TypedNotice className="px-6" />
      </Narrow.DrawerPopup>
    </DrawerPrimitive.VirtualKeyboardProvider>
  );
}

/** The button keeps the focus while the dialog fades: a second Enter would repeat what the first one did. */
function ignoreLatePress(event: SyntheticEvent<HTMLElement>) {
  if (!event.currentTarget.matches("[data-closed]")) return;
  event.preventDefault();
  event.stopPropagation();
}

export function DialogPopup({ size, noClose = false, ...given }: DialogPopupProps) {
  // A text area submits its form by itself, without a click on the button.
  const late = { onClickCapture: ignoreLatePress, onSubmitCapture: ignoreLatePress };
  const props = mergeProps<typeof Wide.DialogPopup>(late, given);
  if (use(MobileDialogContext)) return <Sheet noClose={noClose} {...props} />;
  return (
    <Wide.DialogPortal>
      <Wide.DialogBackdrop />
      <Wide.DialogPopup size={size} noClose={noClose} {...props} />
    </Wide.DialogPortal>
  );
}

function WideHeader({ className, ...props }: ComponentProps<"div">) {
  return <div data-slot="dialog-header" className={cn("flex shrink-0 flex-col gap-2", className)} {...props} />;
}

function WideFooter(props: ComponentProps<"div">) {
  return <Wide.DialogActions data-slot="dialog-footer" {...props} />;
}

export const DialogTrigger = responsivePart("DialogTrigger", Wide.DialogTrigger, Narrow.DrawerTrigger);
export const DialogClose = responsivePart("DialogClose", Wide.DialogClose, Narrow.DrawerClose);
export const DialogHeader = responsivePart("DialogHeader", WideHeader, Narrow.DrawerHeader);
export const DialogTitle = responsivePart("DialogTitle", Wide.DialogTitle, Narrow.DrawerTitle);
export const DialogDescription = responsivePart("DialogDescription", Wide.DialogDescription, Narrow.DrawerDescription);
export const DialogFooter = responsivePart("DialogFooter", WideFooter, Narrow.DrawerFooter);

export type DialogBodyProps = ComponentProps<"div"> & {
  /** Whether the sheet of a narrow window scrolls; the card always does. */
  scrollable?: boolean;
};

export function DialogBody({ scrollable = true, ...props }: DialogBodyProps) {
  return use(MobileDialogContext) ? (
    <Narrow.DrawerPanel scrollable={scrollable} {...props} />
  ) : (
    <Wide.DialogBody {...props} />
  );
}

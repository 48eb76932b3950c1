/*
 * Shows modal surfaces side by side, each opened from its own trigger button: a dialog with a
 * form, a dialog inside a dialog, a confirmation alert, and a drawer for each of four edges. The
 * alert is controlled by local state, while the dialogs and drawers are given no open prop and are
 * driven by their trigger and close parts. Two dialog modules are in use, and one is imported as a
 * namespace because both export names such as Dialog and DialogTitle.
 */
import { Alert, AlertActions, AlertClose, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import {
  Dialog,
  DialogActions,
  DialogBody,
  DialogDescription,
  DialogParts,
  DialogTitle,
} from "@velto/ui/components/card-dialog";
import {
  Drawer,
  DrawerDescription,
  DrawerFooter,
  DrawerHeader,
  DrawerMenu,
  DrawerMenuGroup,
  DrawerMenuGroupLabel,
  DrawerMenuItem,
  DrawerMenuTrigger,
  DrawerPanel,
  DrawerPopup,
  type DrawerPosition,
  DrawerTitle,
  DrawerTrigger,
} from "@velto/ui/components/drawer";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { Input } from "@velto/ui/components/input";
import * as Responsive from "@velto/ui/components/dialog";
import { Textarea } from "@velto/ui/components/textarea";
import { useState } from "react";
import type { GallerySection } from "../section";

/**
 * The alert has no trigger part, so the outer button opens it by setting the state. The confirming
 * button is an ordinary button that sets the state to false itself, whereas Cancel is a close part
 * and reports through onOpenChange.
 */
function StopRun() {
  // Single source for whether the alert shows. Passing the setter as onOpenChange lets close
  // requests from within the alert reach this value; without it the alert would be held open by
  // the prop.
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button variant="destructive-outline" onClick={() => setOpen(true)}>
        Stop Run…
      </Button>
      <Alert open={open} onOpenChange={setOpen} size="sm">
        <AlertTitle>Stop Run?</AlertTitle>
        <AlertDescription>Already-started calls and messages can finish.</AlertDescription>
        <AlertActions>
          <Button variant="destructive" onClick={() => setOpen(false)}>
            Stop Run
          </Button>
          <AlertClose render={<Button variant="ghost" />}>Cancel</AlertClose>
        </AlertActions>
      </Alert>
    </>
  );
}

/**
 * The small dialog sits inside the body of the large one, trigger included, so it can be reached
 * only while the outer dialog is open and is its child in the React tree. The empty 40-unit block
 * adds height to the outer body and pushes the inner trigger down. The inner confirm button is a
 * close part rendered as a button, so pressing it does no more than close that dialog.
 */
function Nested() {
  return (
    <Dialog
      size="2xl"
      trigger={<DialogParts.Trigger render={<Button variant="outline" />}>Nested Dialogs</DialogParts.Trigger>}
    >
      <DialogTitle>Business Hours</DialogTitle>
      <DialogDescription>Calls outside these hours go to voicemail.</DialogDescription>
      <DialogBody>
        <Field>
          <FieldLabel>Monday</FieldLabel>
          <Input defaultValue="9 AM to 5 PM" />
        </Field>
        <div className="h-40" />
        <Dialog
          size="sm"
          trigger={<DialogParts.Trigger render={<Button variant="outline" />}>Copy Hours…</DialogParts.Trigger>}
        >
          <DialogTitle>Copy Hours</DialogTitle>
          <DialogDescription>Choose the days that keep the same hours.</DialogDescription>
          <DialogActions>
            <DialogParts.Close render={<Button />}>Copy Hours</DialogParts.Close>
          </DialogActions>
        </Dialog>
      </DialogBody>
    </Dialog>
  );
}

/**
 * Built from the namespaced dialog module, where trigger, popup, header, body and footer are
 * placed by hand instead of being passed as props. Parts from the other dialog module should not
 * be mixed in here, although many share a name. The prompt uses defaultValue, so edits are not
 * held in this component.
 */
function Letter() {
  return (
    <Responsive.Dialog>
      <Responsive.DialogTrigger render={<Button />}>Request Letter…</Responsive.DialogTrigger>
      <Responsive.DialogPopup>
        <Responsive.DialogHeader>
          <Responsive.DialogTitle>Request Letter of Explanation</Responsive.DialogTitle>
          <Responsive.DialogDescription>The request is sent to the borrower portal.</Responsive.DialogDescription>
        </Responsive.DialogHeader>
        <Responsive.DialogBody>
          <Field>
            <FieldLabel>Prompt</FieldLabel>
            <Textarea defaultValue="Please explain the $4,200 deposit on February 3." />
          </Field>
        </Responsive.DialogBody>
        <Responsive.DialogFooter>
          <Responsive.DialogClose render={<Button variant="ghost" />}>Cancel</Responsive.DialogClose>
          <Button>Request Letter</Button>
        </Responsive.DialogFooter>
      </Responsive.DialogPopup>
    </Responsive.Dialog>
  );
}

/**
 * Keys double as group labels and React keys. Object.entries follows insertion order for keys like
 * these, so the written order is the order in the menu; an integer-like key would jump to the
 * front.
 */
const STAGES = {
  Opportunity: ["Lead", "Application"],
  "In Process": ["Processing", "Underwriting", "Closing", "Funded"],
};

/**
 * The stage menu is a second drawer placed among the items of the first and opened by a menu
 * trigger. It receives the same position as its parent, so both belong to the same edge. The
 * position is also printed on the outer button, for example "Drawer left".
 */
function SheetAt({ position }: { position: DrawerPosition }) {
  return (
    <Drawer position={position}>
      <DrawerTrigger render={<Button variant="outline" />}>Drawer {position}</DrawerTrigger>
      <DrawerPopup showBar showCloseButton>
        <DrawerHeader>
          <DrawerTitle>Loan Actions</DrawerTitle>
          <DrawerDescription>NL-214 · Dana Whitfield</DrawerDescription>
        </DrawerHeader>
        <DrawerPanel>
          <DrawerMenu>
            <DrawerMenuItem>Rename</DrawerMenuItem>
            <Drawer position={position}>
              <DrawerMenuTrigger>Move to Stage</DrawerMenuTrigger>
              <DrawerPopup showBar>
                <DrawerHeader>
                  <DrawerTitle>Move to Stage</DrawerTitle>
                </DrawerHeader>
                <DrawerPanel>
                  <DrawerMenu>
                    {Object.entries(STAGES).map(([group, stages]) => (
                      <DrawerMenuGroup key={group}>
                        <DrawerMenuGroupLabel>{group}</DrawerMenuGroupLabel>
                        {stages.map((stage) => (
                          <DrawerMenuItem key={stage}>{stage}</DrawerMenuItem>
                        ))}
                      </DrawerMenuGroup>
                    ))}
                  </DrawerMenu>
                </DrawerPanel>
              </DrawerPopup>
            </Drawer>
            <DrawerMenuItem variant="destructive">Delete Loan</DrawerMenuItem>
          </DrawerMenu>
        </DrawerPanel>
        <DrawerFooter>
          <Button>Done</Button>
        </DrawerFooter>
      </DrawerPopup>
    </Drawer>
  );
}

/**
 * Yields seven trigger buttons: three single samples and four drawers. The const assertion keeps
 * the positions as literal types; without it they would widen to string and no longer fit the
 * position prop.
 */
function Dialogs() {
  return (
    <div className="flex flex-wrap gap-3">
      <Letter />
      <Nested />
      <StopRun />
      {(["bottom", "top", "left", "right"] as const).map((position) => (
        <SheetAt key={position} position={position} />
      ))}
    </div>
  );
}

export const section: GallerySection = { title: "Dialogs and Drawers", group: "Overlays", Component: Dialogs };

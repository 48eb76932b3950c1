import type { ReactElement } from "react";
import { describeConformance } from "../testing/conformance";
import { Accordion, AccordionItem, AccordionTrigger } from "./accordion";
import { Badge, BadgeButton } from "./badge";
import { Skeleton } from "./block-skeleton";
import { BreadcrumbItem, BreadcrumbLink, BreadcrumbList, BreadcrumbPage } from "./breadcrumb";
import { Button } from "./button";
import { Card } from "./card";
import { Collapsible, CollapsibleTrigger } from "./collapsible";
import { CollapsiblePanel } from "./collapsible-panel";
import { DescriptionList } from "./description-list";
import { DialogActions, DialogBody, DialogPopup, DialogPortal, DialogRoot } from "./card-dialog";
import { Drawer, DrawerHeader, DrawerMenuItem, DrawerPanel, DrawerPopup } from "./drawer";
import { ScrollArea } from "./fade-scroll-area";
import { Field, FieldDescription, FieldError, FieldLabel, HorizontalField } from "./field";
import * as Form from "./fieldset";
import { Frame } from "./frame";
import { Group, GroupSeparator, GroupText } from "./group";
import { Alert } from "./inline-alert";
import { Input } from "./input";
import { InputGroup, InputGroupAddon } from "./input-group";
import { Item, ItemContent, ItemMedia, ItemTitle } from "./item";
import { Kbd } from "./kbd";
import { LinkButton } from "./link-button";
import { MenuItem, MenuPopup, MenuPortal, MenuPositioner, MenuRoot, MenuTrigger } from "./menu";
import { Meter } from "./meter";
import { Popover, PopoverContent, PopoverTrigger } from "./plain-popover";
import { ScrollAreaRoot } from "./scroll-area";
import { Separator } from "./separator";
import { Text, TextLink } from "./text";
import { Textarea } from "./textarea";
import { TextShimmer } from "./text-shimmer";
import { Toggle } from "./toggle";
import { ToggleGroup, ToggleGroupItem } from "./toggle-group";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator } from "./toolbar";

const BUTTON = <button type="button" aria-label="Given" className="given" />;
// oxlint-disable-next-line jsx-a11y/label-has-associated-control
const LABEL = <label className="given" />;

const inField = (part: ReactElement) => <Field>{part}</Field>;
const inToolbar = (part: ReactElement) => <Toolbar>{part}</Toolbar>;
const inPopover = (part: ReactElement) => <Popover defaultOpen>{part}</Popover>;
const inDrawer = (part: ReactElement) => (
  <Drawer defaultOpen>
    <DrawerPopup>{part}</DrawerPopup>
  </Drawer>
);
const inMenu = (part: ReactElement) => (
  <MenuRoot defaultOpen>
    <MenuPortal>
      <MenuPositioner>{part}</MenuPositioner>
    </MenuPortal>
  </MenuRoot>
);

describeConformance({
  AccordionTrigger: {
    part: <AccordionTrigger />,
    becomes: BUTTON,
    slot: "accordion-trigger",
    inside: (part) => (
      <Accordion>
        <AccordionItem>{part}</AccordionItem>
      </Accordion>
    ),
  },
  Alert: { part: <Alert />, slot: "alert", becomes: false },
  Badge: { part: <Badge />, becomes: false },
  BadgeButton: { part: <BadgeButton />, becomes: BUTTON },
  BreadcrumbItem: { part: <BreadcrumbItem />, slot: "breadcrumb-item" },
  BreadcrumbLink: { part: <BreadcrumbLink />, slot: "breadcrumb-link" },
  BreadcrumbList: { part: <BreadcrumbList />, slot: "breadcrumb-list" },
  BreadcrumbPage: { part: <BreadcrumbPage />, slot: "breadcrumb-page", becomes: false },
  Button: { part: <Button />, slot: "button" },
  "Card.Root": { part: <Card.Root />, slot: "card" },
  CollapsiblePanel: {
    part: <CollapsiblePanel />,
    slot: "collapsible-panel",
    inside: (part) => <Collapsible defaultOpen>{part}</Collapsible>,
  },
  CollapsibleTrigger: {
    part: <CollapsibleTrigger />,
    becomes: BUTTON,
    slot: "collapsible-trigger",
    inside: (part) => <Collapsible>{part}</Collapsible>,
  },
  DescriptionList: { part: <DescriptionList />, slot: "description-list", becomes: false },
  DialogActions: { part: <DialogActions />, slot: "dialog-actions", becomes: false },
  DialogBody: { part: <DialogBody />, slot: "dialog-body", becomes: false },
  DialogPopup: {
    part: <DialogPopup />,
    inside: (part) => (
      <DialogRoot defaultOpen>
        <DialogPortal>{part}</DialogPortal>
      </DialogRoot>
    ),
  },
  DrawerHeader: { part: <DrawerHeader />, slot: "drawer-header", inside: inDrawer },
  DrawerMenuItem: { part: <DrawerMenuItem />, slot: "drawer-menu-item" },
  DrawerPanel: { part: <DrawerPanel />, slot: "drawer-panel", inside: inDrawer },
  DrawerPopup: {
    part: <DrawerPopup />,
    slot: "drawer-popup",
    inside: (part) => <Drawer defaultOpen>{part}</Drawer>,
  },
  Field: { part: <Field />, slot: "field" },
  FieldDescription: { part: <FieldDescription />, slot: "field-description", inside: inField },
  FieldError: { part: <FieldError match />, slot: "field-error", inside: inField },
  FieldLabel: { part: <FieldLabel />, becomes: LABEL, slot: "field-label", inside: inField },
  Frame: { part: <Frame />, slot: "frame" },
  Group: { part: <Group />, slot: "group", becomes: false },
  GroupSeparator: { part: <GroupSeparator />, slot: "separator" },
  GroupText: { part: <GroupText />, slot: "group-text" },
  HorizontalField: { part: <HorizontalField />, slot: "field" },
  Input: { part: <Input />, slot: "input", classOn: "[data-slot=input-control]", becomes: false },
  InputGroup: { part: <InputGroup />, slot: "input-group", becomes: false },
  InputGroupAddon: { part: <InputGroupAddon />, slot: "input-group-addon", becomes: false },
  Item: { part: <Item />, slot: "item" },
  ItemContent: { part: <ItemContent />, slot: "item-content" },
  ItemMedia: { part: <ItemMedia />, slot: "item-media", becomes: false },
  ItemTitle: { part: <ItemTitle />, slot: "item-title" },
  Kbd: { part: <Kbd />, slot: "kbd", becomes: false },
  Label: { part: <Form.Label />, becomes: LABEL, slot: "label", inside: inField },
  Legend: {
    part: <Form.Legend />,
    slot: "legend",
    inside: (part) => <Form.Fieldset>{part}</Form.Fieldset>,
  },
  LinkButton: { part: <LinkButton />, slot: "button" },
  MenuItem: { part: <MenuItem />, inside: (part) => inMenu(<MenuPopup>{part}</MenuPopup>) },
  MenuPopup: { part: <MenuPopup />, inside: inMenu },
  MenuTrigger: {
    part: <MenuTrigger />,
    becomes: BUTTON,
    slot: "select-trigger",
    inside: (part) => <MenuRoot>{part}</MenuRoot>,
  },
  "Meter.Root": { part: <Meter.Root value={40} />, slot: "meter" },
  PopoverContent: { part: <PopoverContent />, slot: "popover-content", inside: inPopover },
  PopoverTrigger: { part: <PopoverTrigger />, becomes: BUTTON, slot: "popover-trigger", inside: inPopover },
  ScrollArea: { part: <ScrollArea /> },
  ScrollAreaRoot: { part: <ScrollAreaRoot />, slot: "scroll-area" },
  Separator: { part: <Separator />, slot: "separator" },
  Skeleton: { part: <Skeleton />, slot: "skeleton" },
  Text: { part: <Text />, slot: "text", becomes: false },
  TextLink: { part: <TextLink />, slot: "text-link" },
  TextShimmer: { part: <TextShimmer />, slot: "text-shimmer" },
  Textarea: { part: <Textarea />, slot: "textarea", classOn: "[data-slot=textarea-control]", becomes: false },
  Toggle: { part: <Toggle />, becomes: BUTTON, slot: "toggle" },
  ToggleGroup: { part: <ToggleGroup />, slot: "toggle-group" },
  ToggleGroupItem: {
    part: <ToggleGroupItem />,
    becomes: BUTTON,
    slot: "toggle",
    inside: (part) => <ToggleGroup>{part}</ToggleGroup>,
  },
  Toolbar: { part: <Toolbar />, slot: "toolbar" },
  ToolbarButton: { part: <ToolbarButton />, becomes: BUTTON, slot: "toolbar-button", inside: inToolbar },
  ToolbarGroup: { part: <ToolbarGroup />, slot: "toolbar-group", inside: inToolbar },
  ToolbarSeparator: { part: <ToolbarSeparator />, slot: "toolbar-separator", inside: inToolbar },
});

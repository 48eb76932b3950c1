import type { ReactElement } from "react";
import { describeConformance } from "../testing/conformance";
import { Avatar, AvatarFallback } from "./avatar";
import { Checkbox } from "./checkbox";
import { Combobox, ComboboxChips, ComboboxInput, ComboboxTrigger } from "./combobox";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "./empty";
import { Label } from "./label";
import { NumberField, NumberFieldGroup, NumberFieldIncrement, NumberFieldInput } from "./number-field";
import { Select, SelectButton, SelectTrigger, SelectValue } from "./select";
import {
  Sidebar,
  SidebarContent,
  SidebarGroupLabel,
  SidebarHeader,
  SidebarInput,
  SidebarMenuAction,
  SidebarMenuButton,
  SidebarMenuItem,
  SidebarProvider,
  SidebarRail,
  SidebarTrigger,
} from "./sidebar";
import { Skeleton } from "./skeleton";
import { Slider } from "./slider";
import { Switch, SwitchField } from "./switch";
import { Tabs, TabsList, TabsTab } from "./tabs";
import { Tip, TipTrigger } from "./tip";

const BUTTON = <button type="button" aria-label="Given" className="given" />;
// oxlint-disable-next-line jsx-a11y/label-has-associated-control
const LABEL = <label className="given" />;

const inSidebar = (part: ReactElement) => <SidebarProvider>{part}</SidebarProvider>;
const inCombobox = (part: ReactElement) => <Combobox items={[]}>{part}</Combobox>;
const inNumberField = (part: ReactElement) => <NumberField>{part}</NumberField>;
const inSelect = (part: ReactElement) => <Select>{part}</Select>;

describeConformance({
  Avatar: { part: <Avatar />, slot: "avatar" },
  AvatarFallback: { part: <AvatarFallback />, slot: "avatar-fallback", inside: (part) => <Avatar>{part}</Avatar> },
  Checkbox: { part: <Checkbox />, slot: "control", becomes: false },
  ComboboxChips: { part: <ComboboxChips />, slot: "combobox-chips", inside: inCombobox },
  ComboboxInput: {
    part: <ComboboxInput />,
    slot: "combobox-input",
    classOn: "[data-slot=combobox-input-group]",
    inside: inCombobox,
    becomes: false,
  },
  ComboboxTrigger: { part: <ComboboxTrigger />, slot: "combobox-trigger", becomes: BUTTON, inside: inCombobox },
  Empty: { part: <Empty />, slot: "empty", becomes: false },
  EmptyContent: { part: <EmptyContent />, slot: "empty-content" },
  EmptyDescription: { part: <EmptyDescription />, slot: "empty-description" },
  EmptyHeader: { part: <EmptyHeader />, slot: "empty-header" },
  EmptyTitle: { part: <EmptyTitle />, slot: "empty-title" },
  Label: { part: <Label />, slot: "label", becomes: LABEL },
  NumberField: { part: <NumberField />, slot: "number-field" },
  NumberFieldGroup: { part: <NumberFieldGroup />, slot: "number-field-group", inside: inNumberField },
  NumberFieldIncrement: {
    part: <NumberFieldIncrement />,
    slot: "number-field-increment",
    becomes: BUTTON,
    inside: inNumberField,
  },
  NumberFieldInput: {
    part: <NumberFieldInput />,
    slot: "number-field-input",
    inside: inNumberField,
    becomes: false,
  },
  SelectButton: { part: <SelectButton />, slot: "select-button", becomes: BUTTON },
  SelectTrigger: { part: <SelectTrigger />, slot: "select-trigger", becomes: BUTTON, inside: inSelect },
  SelectValue: { part: <SelectValue />, slot: "select-value", inside: inSelect },
  Sidebar: { part: <Sidebar collapsible="none" />, slot: "sidebar", inside: inSidebar, becomes: false },
  SidebarContent: { part: <SidebarContent />, slot: "sidebar-content", becomes: false },
  SidebarGroupLabel: { part: <SidebarGroupLabel />, slot: "sidebar-group-label" },
  SidebarHeader: { part: <SidebarHeader />, slot: "sidebar-header" },
  SidebarInput: {
    part: <SidebarInput />,
    slot: "sidebar-input",
    classOn: "[data-slot=input-control]",
    becomes: false,
  },
  SidebarMenuAction: { part: <SidebarMenuAction />, slot: "sidebar-menu-action", becomes: BUTTON },
  SidebarMenuButton: { part: <SidebarMenuButton />, slot: "sidebar-menu-button", becomes: BUTTON, inside: inSidebar },
  "SidebarMenuButton with a tooltip": {
    part: <SidebarMenuButton tooltip="Inbox" />,
    slot: "sidebar-menu-button",
    becomes: BUTTON,
    inside: inSidebar,
  },
  SidebarMenuItem: { part: <SidebarMenuItem />, slot: "sidebar-menu-item" },
  SidebarRail: { part: <SidebarRail />, slot: "sidebar-rail", inside: inSidebar, becomes: false },
  SidebarTrigger: { part: <SidebarTrigger />, slot: "sidebar-trigger", inside: inSidebar, becomes: BUTTON },
  Skeleton: { part: <Skeleton />, slot: "skeleton", becomes: false },
  Slider: { part: <Slider />, slot: "slider", becomes: false },
  Switch: { part: <Switch />, slot: "control", becomes: false },
  SwitchField: { part: <SwitchField />, slot: "field" },
  Tabs: { part: <Tabs />, slot: "tabs" },
  TabsList: { part: <TabsList />, slot: "tabs-list", inside: (part) => <Tabs>{part}</Tabs> },
  TabsTab: {
    part: <TabsTab value="all" />,
    slot: "tabs-tab",
    becomes: BUTTON,
    inside: (part) => (
      <Tabs>
        <TabsList>{part}</TabsList>
      </Tabs>
    ),
  },
  TipTrigger: { part: <TipTrigger />, slot: "tooltip-trigger", becomes: BUTTON, inside: (part) => <Tip>{part}</Tip> },
});

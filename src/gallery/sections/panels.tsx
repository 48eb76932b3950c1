import { Accordion, AccordionItem, AccordionPanel, AccordionTrigger } from "@velto/ui/components/accordion";
import { Skeleton } from "@velto/ui/components/block-skeleton";
import { Button } from "@velto/ui/components/button";
import { Collapsible, CollapsiblePanel, CollapsibleTrigger } from "@velto/ui/components/collapsible-panel";
import { ScrollArea } from "@velto/ui/components/fade-scroll-area";
import { Bold16 } from "@velto/ui/components/icons/16px/bold";
import { Italic16 } from "@velto/ui/components/icons/16px/italic";
import { Underline16 } from "@velto/ui/components/icons/16px/underline";
import {
  Item,
  ItemActions,
  ItemContent,
  ItemDescription,
  ItemGroup,
  ItemMedia,
  ItemSeparator,
  ItemTitle,
} from "@velto/ui/components/item";
import { ScrollAreaContent, ScrollAreaRoot, ScrollAreaViewport } from "@velto/ui/components/scroll-area";
import { Separator } from "@velto/ui/components/separator";
import { Toggle } from "@velto/ui/components/toggle";
import { ToggleGroup, ToggleGroupItem } from "@velto/ui/components/toggle-group";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator } from "@velto/ui/components/toolbar";
import type { GallerySection } from "../section";

const LOANS = Array.from({ length: 20 }, (_, index) => `NL-${214 - index}`);

function Formats({ variant }: { variant: "default" | "outline" }) {
  return (
    <ToggleGroup variant={variant} defaultValue={["bold"]} aria-label="Format">
      <ToggleGroupItem value="bold" aria-label="Bold">
        <Bold16 />
      </ToggleGroupItem>
      <Separator orientation="vertical" />
      <ToggleGroupItem value="italic" aria-label="Italic">
        <Italic16 />
      </ToggleGroupItem>
      <Separator orientation="vertical" />
      <ToggleGroupItem value="underline" aria-label="Underline">
        <Underline16 />
      </ToggleGroupItem>
    </ToggleGroup>
  );
}

function Panels() {
  return (
    <div className="grid max-w-4xl grid-cols-2 gap-10">
      <div className="flex flex-col gap-6">
        <div className="flex items-center gap-4">
          <Formats variant="outline" />
          <ToggleGroup defaultValue={["adjustment"]} aria-label="Display">
            <ToggleGroupItem value="adjustment">Display as Adjustment</ToggleGroupItem>
            <ToggleGroupItem value="price">Include</ToggleGroupItem>
          </ToggleGroup>
          <Toggle variant="outline">Hold</Toggle>
        </div>
        <Toolbar aria-label="Document annotation">
          <ToolbarGroup>
            <ToolbarButton render={<Button variant="ghost" size="icon-sm" aria-label="Bold" />}>
              <Bold16 />
            </ToolbarButton>
            <ToolbarButton disabled render={<Button variant="ghost" size="icon-sm" aria-label="Italic" />}>
              <Italic16 />
            </ToolbarButton>
          </ToolbarGroup>
          <ToolbarSeparator />
          <ToolbarGroup>
            <ToolbarButton render={<Button variant="ghost" size="sm" />}>100 %</ToolbarButton>
          </ToolbarGroup>
        </Toolbar>
        <Accordion defaultValue={["number"]}>
          <AccordionItem value="number">
            <AccordionTrigger>Choose a Number</AccordionTrigger>
            <AccordionPanel>Borrowers see this number when you call.</AccordionPanel>
          </AccordionItem>
          <AccordionItem value="greeting">
            <AccordionTrigger>Record a Greeting</AccordionTrigger>
            <AccordionPanel>Callers hear it when nobody answers.</AccordionPanel>
          </AccordionItem>
        </Accordion>
        <Collapsible defaultOpen>
          <CollapsibleTrigger render={<Button variant="ghost" size="sm" />}>Details</CollapsibleTrigger>
          <CollapsiblePanel>
            <p className="p-2 text-muted-foreground">Purchase · 30-year fixed · 80 % LTV</p>
          </CollapsiblePanel>
        </Collapsible>
        <div className="flex items-center gap-3">
          <Skeleton className="size-8 rounded-full" />
          <div className="flex flex-1 flex-col gap-2">
            <Skeleton className="h-3 w-1/2" />
            <Skeleton className="h-3 w-1/3" />
          </div>
        </div>
      </div>
      <div className="flex flex-col gap-6">
        <ItemGroup>
          <Item size="sm" render={<a href="#dana" aria-label="Dana Whitfield" />}>
            <ItemMedia variant="icon">
              <Bold16 />
            </ItemMedia>
            <ItemContent>
              <ItemTitle>Dana Whitfield</ItemTitle>
              <ItemDescription>Rows that lead somewhere light up under the pointer.</ItemDescription>
            </ItemContent>
            <ItemActions>
              <Button size="xs" variant="outline">
                Call
              </Button>
            </ItemActions>
          </Item>
          <ItemSeparator />
          <Item size="sm" variant="outline">
            <ItemContent>
              <ItemTitle>Cole Whitfield</ItemTitle>
              <ItemDescription>
                A description never takes more than two lines; whatever else was written about this person, however long
                it became over the years, is cut off at the end of the second line.
              </ItemDescription>
            </ItemContent>
          </Item>
        </ItemGroup>
        <div className="grid grid-cols-2 gap-4">
          <div className="h-40 rounded-xl border">
            <ScrollArea scrollFade>
              <div className="p-3">
                {LOANS.map((loan) => (
                  <p key={loan}>{loan}</p>
                ))}
              </div>
            </ScrollArea>
          </div>
          <div className="flex h-40 rounded-xl border">
            <ScrollAreaRoot>
              <ScrollAreaViewport>
                <ScrollAreaContent className="p-3">
                  {LOANS.map((loan) => (
                    <p key={loan}>{loan}</p>
                  ))}
                </ScrollAreaContent>
              </ScrollAreaViewport>
            </ScrollAreaRoot>
          </div>
        </div>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Panels, Toggles, Items", group: "Display", Component: Panels };

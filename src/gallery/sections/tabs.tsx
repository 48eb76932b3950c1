import { Button } from "@velto/ui/components/button";
import * as Compact from "@velto/ui/components/tooltip";
import { Kbd } from "@velto/ui/components/kbd";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { Tip, TipCreateHandle, TipPopup, TipProvider, TipTrigger } from "@velto/ui/components/tip";
import { Tooltip } from "@velto/ui/components/info-tooltip";
import type { GallerySection } from "../section";

const TABS = { all: "All", open: "Opportunities", process: "In-Process", closed: "Closed" };

const actions = TipCreateHandle<string>();

function TabsAndTips() {
  return (
    <div className="flex flex-col gap-10">
      <div className="grid grid-cols-2 gap-10">
        {(["default", "underline"] as const).flatMap((variant) =>
          (["horizontal", "vertical"] as const).map((orientation) => (
            <Tabs key={variant + orientation} defaultValue="open" orientation={orientation}>
              <TabsList variant={variant} aria-label="Loans">
                {Object.entries(TABS).map(([value, title]) => (
                  <TabsTab key={value} value={value} disabled={value === "closed"}>
                    {title}
                  </TabsTab>
                ))}
              </TabsList>
              {Object.entries(TABS).map(([value, title]) => (
                <TabsPanel key={value} value={value}>
                  {title} loans
                </TabsPanel>
              ))}
            </Tabs>
          )),
        )}
      </div>
      <div className="flex items-center gap-3 ps-30">
        {(["top", "right", "bottom", "left"] as const).map((side) => (
          <Tooltip key={side} side={side} delay={0} content={`Opens ${side}`}>
            <Button variant="outline">Tooltip {side}</Button>
          </Tooltip>
        ))}
        <Tooltip content="Plain text gets a block of its own.">Plain text</Tooltip>
        <Compact.Tooltip>
          <Compact.TooltipTrigger render={<Button variant="outline" />}>Compact</Compact.TooltipTrigger>
          <Compact.TooltipContent side="right">
            Inbox <Kbd>I</Kbd>
          </Compact.TooltipContent>
        </Compact.Tooltip>
      </div>
      <div className="flex items-center gap-3 ps-30">
        <TipProvider delay={0}>
          <TipTrigger handle={actions} payload="Call Dana" render={<Button variant="outline" />}>
            Call
          </TipTrigger>
          <TipTrigger
            handle={actions}
            payload="Write a text message to both borrowers"
            render={<Button variant="outline" />}
          >
            Message
          </TipTrigger>
          <TipTrigger handle={actions} payload="Email" render={<Button variant="outline" />}>
            Email
          </TipTrigger>
          <Tip handle={actions}>{({ payload }) => <TipPopup>{payload}</TipPopup>}</Tip>
          {(["right", "bottom", "left"] as const).map((side) => (
            <Tip key={side}>
              <TipTrigger render={<Button variant="outline" />}>Tip {side}</TipTrigger>
              <TipPopup side={side}>
                Add Filter <Kbd className="bg-white/15 text-white">F</Kbd>
              </TipPopup>
            </Tip>
          ))}
        </TipProvider>
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Tabs and Tips", group: "Navigation", Component: TabsAndTips };

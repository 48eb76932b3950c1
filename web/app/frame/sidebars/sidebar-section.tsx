import {
  Collapsible,
  CollapsibleArrow,
  CollapsibleContent,
  CollapsibleTrigger,
} from "@velto/ui/components/collapsible";
import { SidebarGroup, SidebarGroupLabel, SidebarMenu } from "@velto/ui/components/sidebar";
import type { ComponentProps, ReactNode } from "react";

type SidebarSectionProps = Pick<ComponentProps<typeof Collapsible>, "open" | "onOpenChange"> & {
  label: string;
  children?: ReactNode;
};

/** A group of entries under a heading that folds it away; open unless `open` says otherwise. */
export function SidebarSection({ label, children, ...state }: SidebarSectionProps) {
  return (
    <Collapsible defaultOpen={state.open === undefined ? true : undefined} {...state}>
      <SidebarGroup className="pt-0">
        <SidebarGroupLabel
          render={<CollapsibleTrigger />}
          className="text-muted-foreground hover:text-foreground gap-1 self-start"
        >
          {label}
          <CollapsibleArrow />
        </SidebarGroupLabel>
        <CollapsibleContent className="-mx-px">
          <SidebarMenu>{children}</SidebarMenu>
        </CollapsibleContent>
      </SidebarGroup>
    </Collapsible>
  );
}

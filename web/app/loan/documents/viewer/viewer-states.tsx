import { Skeleton } from "@velto/ui/components/block-skeleton";
import { Button } from "@velto/ui/components/button";
import { Empty } from "@velto/ui/components/empty";
import { ArrowInbox16 } from "@velto/ui/components/icons/16px/arrow-inbox";
import { FocusSquare16 } from "@velto/ui/components/icons/16px/focus-square";
import { Highlight16 } from "@velto/ui/components/icons/16px/highlight";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { Minus16 } from "@velto/ui/components/icons/16px/minus";
import { PageEditText16 } from "@velto/ui/components/icons/16px/page-edit-text";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { StepBack16 } from "@velto/ui/components/icons/16px/step-back";
import { StepForward16 } from "@velto/ui/components/icons/16px/step-forward";
import { SidebarHidden } from "@velto/ui/components/icons/16px/sidebar-hidden";
import { TriangleExclamation } from "@velto/ui/components/icons/16px/triangle-exclamation";
import { SelectButton } from "@velto/ui/components/select";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator } from "@velto/ui/components/toolbar";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ComponentProps, Fragment, type ReactNode } from "react";

export function DocumentErrorState({
  message = "Select another document. Contact your administrator if this file is missing.",
}: {
  message?: string;
}) {
  return (
    <Empty role="alert" className="size-full">
      <Empty.Header>
        <Empty.Header.Media variant="icon">
          <TriangleExclamation className="text-destructive" />
        </Empty.Header.Media>
        <Empty.Header.Title>Document Unavailable</Empty.Header.Title>
        <Empty.Header.Description>{message}</Empty.Header.Description>
      </Empty.Header>
    </Empty>
  );
}

const LINES = ["h-6 w-2/5", "h-3 w-3/4", "h-3 w-1/2", "", "h-3 w-full", "h-3 w-[92%]", "h-3 w-4/5", "h-48 w-full"];

/** A sheet that fades out towards its foot. */
export function PagePlaceholder() {
  return (
    <div aria-hidden className="flex min-h-0 flex-1 justify-center overflow-hidden bg-muted p-6">
      <div className="flex aspect-[8.5/11] max-h-240 w-full max-w-186 flex-col gap-5 bg-background mask-b-from-30% p-[8%] shadow-sm motion-reduce:**:animate-none">
        {LINES.map((line, index) =>
          line ? (
            <Skeleton key={index} className={line} />
          ) : (
            <div key={index} className="flex gap-5">
              <Skeleton className="h-20 flex-1" />
              <Skeleton className="h-20 flex-1" />
            </div>
          ),
        )}
      </div>
    </div>
  );
}

export function DocumentLoadingState() {
  return (
    <div role="status" aria-busy aria-label="Loading document" className="flex size-full flex-col">
      <DocumentLoadingToolbar />
      <PagePlaceholder />
    </div>
  );
}

const CONTROLS: [label: string, icon: ReactNode][][] = [
  [["Show thumbnails", <SidebarHidden key="" />]],
  [
    ["Undo", <StepBack16 key="" />],
    ["Redo", <StepForward16 key="" />],
  ],
  [
    ["Zoom out", <Minus16 key="" />],
    ["Change zoom level", null],
    ["Zoom in", <Plus key="" />],
  ],
  [
    ["Search document text", <MagnifyingGlass key="" />],
    ["Download document", <ArrowInbox16 key="" />],
  ],
  [
    ["Highlight text", <Highlight16 key="" />],
    ["Add text annotation", <PageEditText16 key="" />],
    ["Draw rectangle", <FocusSquare16 key="" />],
  ],
];

/** A row that scrolls sideways. */
export const SIDEWAYS = "overflow-x-auto scroll-px-6 scroll-fade-x px-2! py-1.5! [scrollbar-width:none]";

export const DocumentToolbar = (props: ComponentProps<typeof Toolbar>) => (
  <div className="shrink-0 border-b bg-card">
    <Toolbar
      aria-label="Document annotation"
      className={cn("items-center gap-1.5 rounded-none! border-0!", SIDEWAYS)}
      {...props}
    />
  </div>
);

/** The toolbar's controls before they can do anything. */
function DocumentLoadingToolbar() {
  return (
    <DocumentToolbar aria-disabled>
      {CONTROLS.map((group, index) => (
        <Fragment key={index}>
          {index > 0 && <ToolbarSeparator />}
          <ToolbarGroup aria-label={index === CONTROLS.length - 1 ? "Annotation tool" : undefined}>
            {group.map(([label, icon]) =>
              icon ? (
                <ToolbarButton
                  key={label}
                  disabled
                  render={<Button variant="ghost" size="icon-sm" />}
                  aria-label={label}
                >
                  {icon}
                </ToolbarButton>
              ) : (
                <ToolbarButton
                  key={label}
                  disabled
                  render={<SelectButton size="sm" className="w-28 min-w-28" />}
                  aria-label={label}
                >
                  Fit Page
                </ToolbarButton>
              ),
            )}
          </ToolbarGroup>
        </Fragment>
      ))}
    </DocumentToolbar>
  );
}

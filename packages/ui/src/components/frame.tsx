import { createPart } from "../lib/parts/create-part";

/** A titled region; its id may serve as an anchor in the page. */
export const Frame = createPart("Frame", "div", "frame", "flex scroll-mt-6 flex-col gap-3", { role: "group" });

export const FrameHeader = createPart("FrameHeader", "div", "frame-header", "flex flex-col gap-0.5");

export const FrameTitle = createPart("FrameTitle", "h3", "frame-title", "text-base font-semibold text-foreground");

export const FrameDescription = createPart(
  "FrameDescription",
  "p",
  "frame-description",
  "text-sm text-balance text-muted-foreground",
);

export const FramePanel = createPart(
  "FramePanel",
  "div",
  "frame-panel",
  "rounded-2xl border bg-card p-5 text-card-foreground shadow-xs",
);

export const FrameFooter = createPart(
  "FrameFooter",
  "div",
  "frame-footer",
  "flex items-center gap-2 text-sm text-muted-foreground",
);

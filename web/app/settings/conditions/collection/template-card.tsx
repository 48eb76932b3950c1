import { Badge, type BadgeProps } from "@velto/ui/components/badge";
import { cn } from "@velto/ui/lib/parts/cn";
import { createPart } from "@velto/ui/lib/parts/create-part";
import type { AppColor } from "@velto/utils/app-color";
import type { ComponentProps } from "react";

/** May be drawn as a link or a button. */
export const TemplateCard = createPart(
  "TemplateCard",
  "div",
  "template-card",
  "relative flex cursor-default flex-col gap-4 rounded-2xl border bg-card p-4 text-start text-sm text-card-foreground shadow-xs outline-none select-none hover:border-border-strong hover:bg-[color-mix(in_srgb,var(--accent)_50%,var(--card))] focus-visible:ring-2 focus-visible:ring-ring",
);

export const TemplateCardHeader = createPart(
  "TemplateCardHeader",
  "div",
  "template-card-header",
  "flex items-start justify-between gap-3",
);

export function TemplateCardMedia({ color, className, style, ...props }: ComponentProps<"div"> & { color: AppColor }) {
  return (
    <div
      style={{ ...style, ["--icon-color" as string]: `var(--color-app-${color.replace(" ", "-")})` }}
      className={cn(
        "flex size-10 shrink-0 items-center justify-center rounded-lg border text-(--icon-color) [&_svg]:size-5",
        className,
      )}
      {...props}
    />
  );
}

export const TemplateCardTags = createPart("TemplateCardTags", "div", "template-card-tags", "flex flex-wrap gap-1");

export const TemplateCardTag = (props: BadgeProps) => <Badge {...props} />;

export const TemplateCardContent = createPart("TemplateCardContent", "div", "template-card-content", "");

export const TemplateCardTitle = createPart("TemplateCardTitle", "div", "template-card-title", "font-medium");

export const TemplateCardDescription = createPart(
  "TemplateCardDescription",
  "p",
  "template-card-description",
  "mt-0.5 text-pretty text-muted-foreground",
);

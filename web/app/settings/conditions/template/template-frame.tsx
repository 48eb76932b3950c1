import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { ArrowLeft16 } from "@velto/ui/components/icons/16px/arrow-left";
import { LinkButton, type LinkButtonProps } from "@velto/ui/components/link-button";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { Link } from "@/lib/navigation/link";

/** The template's facts above its drawing. The drawing fills the rest of the window, but never less than it needs. */
export const TemplateFrame = preloadable<{ head: ReactNode; children: ReactNode }>(function TemplateFrame({
  head,
  children,
}) {
  return (
    <AppScrollable disableFade>
      <div className="flex shrink-0 flex-col items-start gap-3 px-5 pt-3 pb-4">{head}</div>
      <div className="relative flex min-h-100 flex-1 flex-col border-t">{children}</div>
    </AppScrollable>
  );
});

export const AllTemplatesLink = (props: LinkButtonProps) => (
  <LinkButton variant="ghost" size="sm" render={<Link href="/settings/conditions" />} {...props}>
    <ArrowLeft16 /> All Condition Templates
  </LinkButton>
);

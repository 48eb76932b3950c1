import { FrameTitle } from "@velto/ui/components/frame";
import type { ReactNode } from "react";

export function PreviewCard({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className="bg-card flex min-w-0 flex-col gap-4 rounded-2xl border px-5 pt-5 pb-2">
      <FrameTitle>{title}</FrameTitle>
      <div className="min-w-0">{children}</div>
    </section>
  );
}

import { cn } from "@velto/ui/lib/cn";
import { type ComponentProps, memo } from "react";
import { Streamdown } from "streamdown";
import { Link } from "@/lib/navigation/link";
import type { MessageResponseProps } from "./message-response";

const isSafe = (href: string) => /^(https?:|mailto:)/i.test(href);

/** Strangers write these texts: links leave the program by its own way, and nothing is fetched from outside. */
const COMPONENTS = {
  a: ({ href = "", children }: ComponentProps<"a">) =>
    isSafe(href) ? (
      <Link href={href} prefetch={false} className="underline underline-offset-2">
        {children}
      </Link>
    ) : (
      <span>{children}</span>
    ),
  img: ({ alt }: ComponentProps<"img">) => <span className="text-muted-foreground">{alt || "Picture"}</span>,
};

const LOOK =
  "min-w-0 space-y-2 wrap-anywhere [&_blockquote]:border-l-2 [&_blockquote]:pl-3 [&_h1]:font-semibold [&_h2]:font-semibold [&_h3]:font-semibold [&_li]:my-0.5 [&_ol]:list-decimal [&_ol]:pl-5 [&_ul]:list-disc [&_ul]:pl-5";

export const RenderedMarkdown = memo(function RenderedMarkdown({ children, className }: MessageResponseProps) {
  return (
    <Streamdown mode="static" components={COMPONENTS} className={cn(LOOK, className)}>
      {children}
    </Streamdown>
  );
});

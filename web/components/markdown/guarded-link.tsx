import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";

/**
 * The links of a text that others wrote: what isn't safe stays text, and one to the web says where it leads, whatever it is
 * called. A borrower may also have talked the agent into one that carries away what it knows.
 */
export const guardedLink = (isSafe: (href: string) => boolean) =>
  function GuardedLink({ href, children }: { href: string; children?: ReactNode }) {
    if (!isSafe(href)) return <span>{children}</span>;
    const host = /^https?:/i.test(href) && URL.canParse(href) ? new URL(href).host : "";
    const isNamed = typeof children === "string" && children.includes(host);
    return (
      <>
        <Link href={href} prefetch={false} className="underline underline-offset-2">
          {children}
        </Link>
        {host && !isNamed && <span className="text-muted-foreground"> ({host})</span>}
      </>
    );
  };

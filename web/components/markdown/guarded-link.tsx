import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";

/** The links of a text that others wrote: what isn't safe stays text. */
export const guardedLink = (isSafe: (href: string) => boolean) =>
  function GuardedLink({ href, children }: { href: string; children?: ReactNode }) {
    if (!isSafe(href)) return <span>{children}</span>;
    return (
      <Link href={href} prefetch={false} className="underline underline-offset-2">
        {children}
      </Link>
    );
  };

import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";

/**
 * Links in texts by other people. Unsafe addresses stay plain text, and web links show their real address, whatever
 * their text says. The agent may also have been talked into writing a link that sends out what it knows.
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

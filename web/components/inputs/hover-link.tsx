import { useEffect, useState } from "react";
import { Link, type LinkProps } from "@/lib/navigation/link";
import { useRouter } from "@/lib/navigation/router-context";

/** Shorter contacts are ignored: a pointer crosses many links on its way across a list. */
const REST_TIME = 65;

export type HoverLinkProps = LinkProps & { href: string };

/** A link in a long list. Its page begins to load once the pointer rests on it or it gets the focus. */
export function HoverLink({ href, prefetch = false, onMouseEnter, onMouseLeave, onFocus, ...props }: HoverLinkProps) {
  const router = useRouter();
  const [interest, setInterest] = useState<"none" | "passing" | "active">("none");
  useEffect(() => {
    if (interest !== "passing") return;
    const timer = setTimeout(() => setInterest("active"), REST_TIME);
    return () => clearTimeout(timer);
  }, [interest]);
  useEffect(() => {
    if (interest === "active" && !prefetch) router.prefetch(href);
  }, [interest, prefetch, router, href]);
  return (
    <Link
      {...props}
      href={href}
      prefetch={interest === "active" || prefetch}
      onMouseEnter={(event) => {
        onMouseEnter?.(event);
        setInterest((current) => (current === "active" ? current : "passing"));
      }}
      onMouseLeave={(event) => {
        onMouseLeave?.(event);
        setInterest((current) => (current === "active" ? current : "none"));
      }}
      onFocus={(event) => {
        onFocus?.(event);
        setInterest("active");
      }}
    />
  );
}

import type { ComponentProps, MouseEvent } from "react";
import { externalAddress, followLink, isExternal, writeSearch } from "./location";
import { useRouter } from "./router-context";

export type LinkTarget = string | { pathname?: string; query?: Record<string, unknown>; hash?: string };

const linkText = (href: LinkTarget): string =>
  typeof href === "string" ? href : `${href.pathname ?? ""}${writeSearch(href.query ?? {})}${href.hash ?? ""}`;

export interface LinkProps extends Omit<ComponentProps<"a">, "href"> {
  href: LinkTarget;
  /** With `false` the target's data isn't read before the click. */
  prefetch?: boolean;
  replace?: boolean;
  /** "nav-forward": what both pages name alike glides to its new place. */
  transitionTypes?: "nav-forward";
  /** Accepted but not used: a new screen always begins at its top. */
  scroll?: boolean;
  /** Called before the link is followed; may prevent it. */
  onNavigate?: (event: { preventDefault: () => void }) => void;
}

/** A link to a screen, which starts to load when it is pointed at, or to an address outside the program. */
export function Link({
  href,
  prefetch,
  replace,
  transitionTypes,
  scroll: _scroll,
  onNavigate,
  onClick,
  children,
  ...props
}: LinkProps) {
  const router = useRouter();
  const text = linkText(href);
  const external = isExternal(text);

  const follow = (event: MouseEvent<HTMLAnchorElement>) => {
    onClick?.(event);
    if (event.defaultPrevented) return;
    if (external) {
      event.preventDefault();
      followLink(text);
      return;
    }
    if (props.download !== undefined || (props.target && props.target !== "_self")) return;
    event.preventDefault();
    let prevented = false;
    onNavigate?.({ preventDefault: () => (prevented = true) });
    if (prevented) return;
    if (replace) router.replace(text);
    else router.push(text, { glides: transitionTypes === "nav-forward" });
  };
  const preload = () => {
    if (prefetch !== false) router.prefetch(text);
  };
  return (
    <a
      {...props}
      href={external ? externalAddress(text) : text}
      onClick={follow}
      onAuxClick={(event) => {
        props.onAuxClick?.(event);
        // The middle button would open a browser window, which can't show the program's screens.
        if (event.button === 1 && !external) event.preventDefault();
      }}
      onMouseEnter={(event) => {
        props.onMouseEnter?.(event);
        preload();
      }}
      onFocus={(event) => {
        props.onFocus?.(event);
        preload();
      }}
    >
      {children}
    </a>
  );
}

import { type ComponentProps, createContext, type ElementType, use, useEffect, useRef } from "react";
import { cn } from "../lib/parts/cn";
import { Tabs, TabsList, TabsTab } from "./tabs";

/** Where the user is, and the link that leads elsewhere: the program's router gives both. */
export const NavTabsRouter = createContext<{ path: string; Link: ElementType<{ href: string }> }>({
  path: "",
  Link: "a",
});

export type NavTabsProps = Omit<ComponentProps<typeof TabsList>, "value"> & {
  /** The active tab; the current path unless given. */
  value?: string;
};

/** Tabs that lead to screens. */
export function NavTabs({ value, ...props }: NavTabsProps) {
  const { path } = use(NavTabsRouter);
  return (
    <Tabs value={value ?? path} className="w-fit">
      <TabsList {...props} />
    </Tabs>
  );
}

export type NavTabsTabProps = Omit<ComponentProps<typeof TabsTab>, "value" | "render"> & {
  href: string;
  /** The list's value that makes this tab the active one; its address unless given. */
  activeValue?: string;
};

export function NavTabsTab({ href, activeValue = href, className, ...props }: NavTabsTabProps) {
  const { path, Link } = use(NavTabsRouter);
  const tab = useRef<HTMLButtonElement>(null);
  const isCurrent = path === activeValue;
  // A row that is too long for the window moves on to the tab of the screen.
  useEffect(() => {
    if (isCurrent) tab.current?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [isCurrent]);
  return (
    <TabsTab
      ref={tab}
      nativeButton={false}
      render={<Link href={href} />}
      value={activeValue}
      className={cn("scroll-mx-12", className)}
      {...props}
    />
  );
}

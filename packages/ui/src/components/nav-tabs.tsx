import { type ComponentProps, createContext, type ElementType, use } from "react";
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

export function NavTabsTab({ href, activeValue = href, ...props }: NavTabsTabProps) {
  const { Link } = use(NavTabsRouter);
  return <TabsTab nativeButton={false} render={<Link href={href} />} value={activeValue} {...props} />;
}

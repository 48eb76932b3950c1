import { SidebarProvider as KitSidebarProvider, useSidebar } from "@velto/ui/components/sidebar";
import { type ComponentProps, useEffect } from "react";
import { WindowChrome } from "@/app/frame/window/window-chrome";
import { useLocation } from "@/lib/navigation/router-context";

/** The window's strip stands inside, so that its toggle and the keyboard move the same sidebar. */
export function SidebarProvider({ children, ...props }: ComponentProps<typeof KitSidebarProvider>) {
  return (
    <KitSidebarProvider {...props}>
      <WindowChrome />
      <CloseOnArrival />
      {children}
    </KitSidebarProvider>
  );
}

/** In a narrow window the sidebar covers the page that was chosen in it. */
function CloseOnArrival() {
  const location = useLocation();
  const { setOpenMobile } = useSidebar();
  useEffect(() => setOpenMobile(false), [location, setOpenMobile]);
  return null;
}

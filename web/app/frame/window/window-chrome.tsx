import { Button } from "@velto/ui/components/button";
import { Tooltip, TooltipContent, TooltipTrigger } from "@velto/ui/components/tooltip";
import type { Icon } from "@velto/ui/components/icons/create-icon";
import { ArrowLeft16 } from "@velto/ui/components/icons/16px/arrow-left";
import { ArrowRight16 } from "@velto/ui/components/icons/16px/arrow-right";
import { SidebarTrigger } from "@velto/ui/components/sidebar";
import { cn } from "@velto/ui/lib/parts/cn";
import { desktop } from "@/lib/desktop";
import { useHistory, useRouter } from "@/lib/navigation/router-context";

/** The strip at the window's top. On macOS it is the title bar: the window's buttons stand at its start. */
export function WindowChrome() {
  const router = useRouter();
  const { canGoBack, canGoForward } = useHistory();
  const isTitleBar = desktop.platform === "darwin";
  return (
    <header
      data-slot="desktop-titlebar"
      className={cn(
        "dark col-span-full flex h-11 items-center text-foreground",
        isTitleBar ? "pl-20 [-webkit-app-region:drag]" : "pl-3.5",
      )}
    >
      <nav
        aria-label="Page history"
        data-slot="desktop-history"
        className="flex items-center gap-1.5 [-webkit-app-region:no-drag]"
      >
        <HistoryButton label="Go Back" icon={ArrowLeft16} disabled={!canGoBack} onClick={router.back} />
        <HistoryButton label="Go Forward" icon={ArrowRight16} disabled={!canGoForward} onClick={router.forward} />
        <Tooltip>
          <TooltipTrigger render={<SidebarTrigger />} />
          <TooltipContent side="bottom">Toggle Sidebar</TooltipContent>
        </Tooltip>
      </nav>
    </header>
  );
}

function HistoryButton({
  label,
  icon: Glyph,
  ...props
}: {
  label: string;
  icon: Icon;
  disabled: boolean;
  onClick: () => void;
}) {
  return (
    <Tooltip>
      <TooltipTrigger render={<Button variant="ghost" size="icon-sm" aria-label={label} {...props} />}>
        <Glyph />
      </TooltipTrigger>
      <TooltipContent side="bottom">{label}</TooltipContent>
    </Tooltip>
  );
}

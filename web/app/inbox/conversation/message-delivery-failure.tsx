import { MenuItem, MenuPopup, MenuPortal, MenuPositioner, MenuRoot, MenuTrigger } from "@velto/ui/components/menu";

interface MessageDeliveryFailureProps {
  onRetry?: () => void;
  onDismiss?: () => void;
  retryLabel?: string;
}

export function MessageDeliveryFailure({ onRetry, onDismiss, retryLabel = "Retry" }: MessageDeliveryFailureProps) {
  if (!onRetry && !onDismiss) return <span>Undelivered</span>;
  return (
    <MenuRoot>
      <MenuTrigger className="cursor-default rounded-sm outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring">
        Undelivered
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup>
            {onRetry && <MenuItem onClick={onRetry}>{retryLabel}</MenuItem>}
            {onDismiss && <MenuItem onClick={onDismiss}>Dismiss</MenuItem>}
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

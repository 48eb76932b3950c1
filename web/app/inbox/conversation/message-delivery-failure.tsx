import { MenuItem, MenuPopup, MenuPortal, MenuPositioner, MenuRoot, MenuTrigger } from "@velto/ui/components/menu";

interface MessageDeliveryFailureProps {
  label?: string | undefined;
  /** The telephone company's reason, or this program's own. */
  reason?: string | undefined;
  onRetry?: () => void;
  onDismiss?: () => void;
  retryLabel?: string;
}

export function MessageDeliveryFailure({
  label = "Undelivered",
  reason,
  onRetry,
  onDismiss,
  retryLabel = "Retry",
}: MessageDeliveryFailureProps) {
  if (!onRetry && !onDismiss) return <span title={reason}>{label}</span>;
  return (
    <MenuRoot>
      <MenuTrigger
        title={reason}
        className="cursor-default rounded-sm outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring"
      >
        {label}
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup>
            {reason && (
              <p className="max-w-64 px-2.5 py-1.5 text-xs whitespace-pre-line text-muted-foreground">{reason}</p>
            )}
            {onRetry && <MenuItem onClick={onRetry}>{retryLabel}</MenuItem>}
            {onDismiss && <MenuItem onClick={onDismiss}>Dismiss</MenuItem>}
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

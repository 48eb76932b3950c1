import { Button } from "@velto/ui/components/button";
import { Tooltip, TooltipContent, TooltipTrigger } from "@velto/ui/components/tooltip";
import type { PhonePayload } from "./notification-item";
import { useNotificationCallback } from "./use-notification-callback";

interface CallbackButtonProps {
  payload: PhonePayload;
  onCalled: () => void;
  onError: (message: string) => void;
}

export function CallbackButton({ payload, onCalled, onError }: CallbackButtonProps) {
  const { call, canCall, isCalling, isReady } = useNotificationCallback({
    phone: payload.from,
    displayName: payload.displayName,
  });
  const press = async () => {
    try {
      if (await call()) onCalled();
    } catch {
      onError("Call could not be started. Check your phone connection and try again.");
    }
  };
  return (
    <Tooltip disabled={isReady}>
      <TooltipTrigger render={<span className="inline-flex" />}>
        <Button variant="ghost" size="sm" disabled={!canCall} onClick={() => void press()}>
          {isCalling ? "Calling…" : "Call Back"}
        </Button>
      </TooltipTrigger>
      <TooltipContent>Connect your phone to call back</TooltipContent>
    </Tooltip>
  );
}

import { api } from "@velto/backend/convex/_generated/api";
import { parseAnyPhone } from "@velto/utils/phone";
import { useVoice, useVoiceState } from "@velto/voice/react/use-voice";
import { useMutation } from "convex/react";
import { useRef, useState } from "react";
import { usePlaceOrder } from "@/lib/data/use-place-order";

interface Caller {
  phone: string;
  displayName?: string | undefined;
}

/** Calls a person back whose call belongs to no loan. Only one call can be started at a time. */
export function useNotificationCallback({ phone, displayName }: Caller) {
  const { startCall } = useVoice();
  const insertOutbound = useMutation(api.voiceCalls.insertOutbound);
  const place = usePlaceOrder("nobody was called");
  const isReady = useVoiceState(({ receiver }) => receiver === "ready");
  const isBusy = useVoiceState(({ calls }) => Object.keys(calls).length > 0);
  const [isCalling, setIsCalling] = useState(false);
  // A ref, so that a second click is ignored before the next render.
  const isStarting = useRef(false);
  const to = parseAnyPhone(phone)?.e164;
  const canCall = to !== undefined && isReady && !isBusy && !isCalling;

  /** Whether a call was started; the telephone reports its own failures. */
  const call = async (): Promise<boolean> => {
    if (!canCall || isStarting.current) return false;
    isStarting.current = true;
    setIsCalling(true);
    try {
      await startCall({ id: crypto.randomUUID(), to, displayName }, async () =>
        insertOutbound({ placedAt: await place() }),
      );
      return true;
    } finally {
      isStarting.current = false;
      setIsCalling(false);
    }
  };
  return { call, canCall, isCalling, isReady };
}

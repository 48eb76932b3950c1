import { toastManager } from "@velto/ui/components/toast";
import { phoneLabel } from "../recipient";

/** For whoever has gone on to something else since. It stays until it is read: they think that the message was sent. */
export const tellUnsent = (to: string, reason = ""): void =>
  void toastManager.add({
    type: "error",
    title: `Message to ${phoneLabel(to)} Not Sent`,
    description: `${reason} What you wrote is kept.`.trim(),
    timeout: 0,
  });

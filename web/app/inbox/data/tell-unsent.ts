import { toastManager } from "@velto/ui/components/toast";
import { phoneLabel } from "../recipient";

/** For whoever has gone on to something else since. It stays until it is read: they think that the message was sent. */
export function tellUnsent(to: string, reason = ""): void {
  const title = `Message to ${phoneLabel(to)} Not Sent`;
  const description = `${reason} What you wrote is kept.`.trim();
  toastManager.add({ id: `${title} ${description}`, type: "error", title, description, timeout: 0 });
}

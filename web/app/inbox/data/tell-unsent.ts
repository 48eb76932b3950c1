import { formatPhone } from "@velto/utils/phone";
import { toastManager } from "@velto/ui/components/toast";
import { copyText } from "@/lib/copy-text";

/** For whoever has gone on to something else since. It stays until it is read: they think that the message was sent. */
export function tellUnsent(to: string, reason = ""): void {
  const title = `Message to ${formatPhone(to)} Not Sent`;
  const description = `${reason} What you wrote is kept.`.trim();
  toastManager.add({ id: `${title} ${description}`, type: "error", title, description, timeout: 0 });
}

/** What somebody wrote on their other computer gives way to what they go on writing here, and stands nowhere else then. */
export function tellReplaced(to: string, words: string): void {
  toastManager.add({
    id: `replaced ${to} ${words}`,
    type: "info",
    title: `Another Draft to ${formatPhone(to)}`,
    description: `In another window you wrote: “${words}” What you go on writing here takes its place.`,
    timeout: 0,
    actionProps: { children: "Copy Text", onClick: () => void copyText(words) },
  });
}

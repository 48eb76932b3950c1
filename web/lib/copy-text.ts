import { toastManager } from "@velto/ui/components/toast";

export const copyText = (text: string): Promise<string> =>
  navigator.clipboard.writeText(text).then(
    () => toastManager.add({ type: "success", description: "Text copied to clipboard" }),
    () => toastManager.add({ type: "error", title: "Couldn't Copy Text" }),
  );

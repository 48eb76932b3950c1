import { toastManager } from "@velto/ui/components/toast";

type Notice = Parameters<typeof toastManager.add>[0];

interface CopyNotices {
  copied: Notice;
  /** Shown when the system refuses; without it a refusal isn't reported. */
  refused?: Notice;
}

const TEXT: CopyNotices = {
  copied: { type: "success", description: "Text copied to clipboard" },
  refused: { type: "error", title: "Couldn't Copy Text" },
};

/** Never throws. */
export async function copyText(text: string, { copied, refused }: CopyNotices = TEXT): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    toastManager.add(copied);
  } catch {
    if (refused) toastManager.add(refused);
  }
}

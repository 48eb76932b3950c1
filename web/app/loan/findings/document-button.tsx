import { Button } from "@velto/ui/components/button";
import { FileText16 } from "@velto/ui/components/icons/16px/file-text";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import { type FindingDocument, formatFileSize } from "./finding-facts";

const FindingsDocumentPreview = dynamic(
  async () => (await import("./findings-document-preview")).FindingsDocumentPreview,
  { loading: DialogLoading },
);

interface DocumentButtonProps {
  document: FindingDocument;
  findingsId: string;
  loanKey: string;
  iconOnly?: boolean;
}

/** Opens a paper that the agency returned. */
export function DocumentButton({ document, findingsId, loanKey, iconOnly = false }: DocumentButtonProps) {
  const { title, size } = document;
  const open = () =>
    globalDialog.openWithPayload({
      title,
      size: "5xl",
      content: <FindingsDocumentPreview {...{ document, findingsId, loanKey }} />,
    });
  if (iconOnly)
    return (
      <Tip>
        <TipTrigger aria-label="Open Findings PDF" onClick={open} render={<Button variant="ghost" size="icon-sm" />}>
          <FileText16 />
        </TipTrigger>
        <TipPopup>Open Findings PDF</TipPopup>
      </Tip>
    );
  return (
    <Button variant="ghost" className="w-full justify-start gap-2.5 px-2 font-normal" onClick={open}>
      <FileText16 />
      <span className="truncate">{title}</span>
      <span className="ms-auto text-xs text-muted-foreground">{size === undefined ? "" : formatFileSize(size)}</span>
    </Button>
  );
}

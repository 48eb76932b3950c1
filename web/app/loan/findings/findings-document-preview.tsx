import { api } from "@velto/backend/convex/_generated/api";
import { DialogBody } from "@velto/ui/components/dialog";
import { useQuery } from "@/lib/data/queries";
import { dynamic } from "@/lib/navigation/dynamic";
import { DocumentLoader } from "./document-loader";
import { FetchedText } from "./fetched-text";
import type { FindingDocument } from "./finding-facts";
import { powerlessPage } from "./findings-text";
import { FindingsTextPreview } from "./findings-text-preview";

const PDFViewer = dynamic(async () => (await import("@velto/ui/components/pdf-viewer")).PDFViewer, {
  loading: DocumentLoader,
});

interface FindingsDocumentPreviewProps {
  document: FindingDocument;
  findingsId: string;
  loanKey: string;
}

export function FindingsDocumentPreview({ document, findingsId, loanKey }: FindingsDocumentPreviewProps) {
  const { storageKey } = document;
  const url = useQuery(api.loanFindings.documentUrl, { id: findingsId, loanKey, storageKey });
  return (
    <DialogBody
      data-keeps-itself
      scrollable={false}
      className="-mb-4 flex h-[75dvh] flex-col overflow-hidden p-0 [scrollbar-gutter:auto]"
    >
      {url ? <Content document={document} url={url} /> : <DocumentLoader />}
    </DialogBody>
  );
}

function Content({ document: { title, type }, url }: { document: FindingDocument; url: string }) {
  if (type === "pdf") return <PDFViewer className="h-full" src={url} fileName={title} showUpload={false} />;
  if (type === "xml" || type === "text") {
    const language = type === "xml" || title.toLowerCase().endsWith(".xml") ? "xml" : "text";
    return <FindingsTextPreview key={url} fileName={title} language={language} url={url} />;
  }
  return (
    <FetchedText key={url} url={url}>
      {(text) => (
        // Takes the focus once the page is there. In the page itself Escape wouldn't close the dialog.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- nothing else here can be reached
        <div role="group" aria-label={title} tabIndex={0} className="size-full outline-none">
          <iframe title={title} srcDoc={powerlessPage(type, text)} sandbox="" className="size-full bg-white" />
        </div>
      )}
    </FetchedText>
  );
}

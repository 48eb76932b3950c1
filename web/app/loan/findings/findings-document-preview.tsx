import { api } from "@velto/backend/convex/_generated/api";
import { DialogBody } from "@velto/ui/components/dialog";
import { useQuery } from "@/lib/data/queries";
import { dynamic } from "@/lib/navigation/dynamic";
import { DocumentLoader } from "./document-loader";
import type { FindingDocument } from "./finding-facts";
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
    <DialogBody scrollable={false} className="flex h-[75dvh] flex-col overflow-hidden p-0">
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
  // It comes from outside and may do nothing but be read.
  return <iframe title={title} src={url} sandbox="" referrerPolicy="no-referrer" className="size-full bg-white" />;
}

import { PdfActionType, type PdfDestinationObject, type PdfLinkTarget } from "@embedpdf/models";

export type LinkTarget = { address: string } | { pageNumber: number };

const toPage = ({ pageIndex }: PdfDestinationObject): LinkTarget => ({ pageNumber: pageIndex + 1 });

/** Where a link of a file may lead: to a page of it, or to a web page. Files and programs are never opened by it. */
export function followableLink(target: PdfLinkTarget | undefined): LinkTarget | undefined {
  if (target?.type === "destination") return toPage(target.destination);
  if (target?.action.type === PdfActionType.Goto) return toPage(target.action.destination);
  if (target?.action.type !== PdfActionType.URI) return;
  const { uri } = target.action;
  return URL.canParse(uri) && /^https?:$/.test(new URL(uri).protocol) ? { address: uri } : undefined;
}

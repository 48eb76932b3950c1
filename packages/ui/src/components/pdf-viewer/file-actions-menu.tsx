import { DownloadIcon, UploadIcon } from "lucide-react";
import { useRef } from "react";
import { Button } from "../button";
import { CentralDotsHorizontal16 } from "../icons/16px/dots-horizontal";
import { Spinner } from "../spinner";
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from "./menu";

export function PDFViewerFileActionsMenu({
  downloadDisabled,
  isPreparingDownload = false,
  onDownload,
  onUploadFile,
  showDownload = false,
  showUpload = false,
}: {
  downloadDisabled: boolean;
  isPreparingDownload?: boolean;
  onDownload?: () => void;
  onUploadFile?: (file: File) => void;
  showDownload?: boolean;
  showUpload?: boolean;
}) {
  const picker = useRef<HTMLInputElement>(null);
  if (!showDownload && !showUpload) return null;
  const mayUpload = showUpload && onUploadFile;
  return (
    <>
      {mayUpload && (
        <input
          ref={picker}
          type="file"
          accept="application/pdf,.pdf"
          className="hidden"
          tabIndex={-1}
          aria-hidden
          onChange={(event) => {
            const [file] = event.currentTarget.files ?? [];
            if (file) onUploadFile(file);
            // The same file may be chosen again.
            event.currentTarget.value = "";
          }}
        />
      )}
      <DropdownMenu>
        <DropdownMenuTrigger render={<Button variant="ghost" size="icon-sm" />} aria-label="Open PDF actions">
          <CentralDotsHorizontal16 />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-40">
          {showDownload && (
            <DropdownMenuItem disabled={downloadDisabled} onClick={onDownload}>
              {isPreparingDownload ? <Spinner /> : <DownloadIcon aria-hidden />}
              Download
            </DropdownMenuItem>
          )}
          {mayUpload && (
            <DropdownMenuItem onClick={() => picker.current?.click()}>
              <UploadIcon aria-hidden />
              Upload
            </DropdownMenuItem>
          )}
        </DropdownMenuContent>
      </DropdownMenu>
    </>
  );
}

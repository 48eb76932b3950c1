import {
  CodeBlock,
  CodeBlockActions,
  CodeBlockCopyButton,
  CodeBlockDownloadButton,
  CodeBlockFilename,
  CodeBlockHeader,
  CodeBlockTitle,
} from "@velto/ui/components/code-block";
import { useMemo, useState } from "react";
import { FetchedText } from "./fetched-text";
import { readableXml, shortenedXml } from "./findings-text";

interface FindingsTextPreviewProps {
  /** Also the name under which it is saved. */
  fileName: string;
  language: "xml" | "text";
  /** Another address makes another preview. */
  url: string;
}

/** A text or XML file of an agency, to read, copy and save. */
export const FindingsTextPreview = ({ fileName, language, url }: FindingsTextPreviewProps) => (
  <FetchedText url={url}>{(text) => <TextDocument {...{ fileName, language, text }} />}</FetchedText>
);

function TextDocument({ fileName, language, text }: Omit<FindingsTextPreviewProps, "url"> & { text: string }) {
  const [couldCopy, setCouldCopy] = useState(true);
  const code = useMemo(() => (language === "xml" ? readableXml(text) : text), [text, language]);
  const shown = useMemo(() => (language === "xml" ? shortenedXml(code) : code), [code, language]);
  return (
    <CodeBlock
      showLineNumbers
      className="size-full rounded-none border-0"
      code={code}
      displayCode={shown}
      language={language}
    >
      <CodeBlockHeader>
        <CodeBlockTitle>
          <CodeBlockFilename>{fileName}</CodeBlockFilename>
        </CodeBlockTitle>
        <CodeBlockActions>
          <CodeBlockCopyButton
            aria-label="Copy Document"
            title="Copy Full Document"
            onCopy={() => setCouldCopy(true)}
            onError={() => setCouldCopy(false)}
          />
          <CodeBlockDownloadButton
            aria-label="Download Document"
            title="Download Full Document"
            fileName={fileName}
            mimeType={`${language === "xml" ? "application/xml" : "text/plain"};charset=utf-8`}
          />
        </CodeBlockActions>
      </CodeBlockHeader>
      {!couldCopy && (
        <p role="alert" className="px-3 py-2 text-xs text-destructive-foreground">
          Couldn't Copy Document. Try Again or Download It.
        </p>
      )}
    </CodeBlock>
  );
}

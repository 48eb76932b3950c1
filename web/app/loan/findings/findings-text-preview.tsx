import { Button } from "@velto/ui/components/button";
import {
  CodeBlock,
  CodeBlockActions,
  CodeBlockCopyButton,
  CodeBlockDownloadButton,
  CodeBlockFilename,
  CodeBlockHeader,
  CodeBlockTitle,
} from "@velto/ui/components/code-block";
import { useEffect, useMemo, useState } from "react";
import { DocumentLoader } from "./document-loader";
import { readableXml, shortenedXml } from "./findings-text";

interface FindingsTextPreviewProps {
  /** Also the name under which it is saved. */
  fileName: string;
  language: "xml" | "text";
  /** Another one is another preview. */
  url: string;
}

/** A text or XML file of an agency, to read, copy and save. */
export function FindingsTextPreview({ fileName, language, url }: FindingsTextPreviewProps) {
  const { text, hasFailed, tryAgain } = useText(url);
  const [couldCopy, setCouldCopy] = useState(true);
  const code = useMemo(() => (text !== undefined && language === "xml" ? readableXml(text) : text), [text, language]);
  const shown = useMemo(() => (code !== undefined && language === "xml" ? shortenedXml(code) : code), [code, language]);
  if (hasFailed)
    return (
      <div role="alert" className="flex size-full flex-col items-center justify-center gap-3 text-sm">
        Couldn't Load Document
        <Button variant="outline" onClick={tryAgain}>
          Try Again
        </Button>
      </div>
    );
  if (code === undefined) return <DocumentLoader />;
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

/** The text of the file. What an earlier try brings is dropped. */
function useText(url: string) {
  const [attempt, setAttempt] = useState(0);
  const [result, setResult] = useState<{ text?: string; hasFailed?: boolean }>({});
  useEffect(() => {
    const request = new AbortController();
    const load = async () => {
      const response = await fetch(url, { signal: request.signal });
      if (!response.ok) throw new Error(`The document answered with status ${response.status}.`);
      return response.text();
    };
    load().then(
      (text) => !request.signal.aborted && setResult({ text }),
      () => !request.signal.aborted && setResult({ hasFailed: true }),
    );
    return () => request.abort();
  }, [url, attempt]);
  const tryAgain = () => {
    setResult({});
    setAttempt((tries) => tries + 1);
  };
  return { ...result, tryAgain };
}

import { Button } from "@velto/ui/components/button";
import { type ReactNode, useEffect, useState } from "react";
import { DocumentLoader } from "./document-loader";

/** Reads a text file and shows it. Another address is another element. */
export function FetchedText({ url, children }: { url: string; children: (text: string) => ReactNode }) {
  const { text, hasFailed, tryAgain } = useText(url);
  if (hasFailed)
    return (
      <div role="alert" className="flex size-full flex-col items-center justify-center gap-3 text-sm">
        Couldn't Load Document
        <Button variant="outline" onClick={tryAgain}>
          Try Again
        </Button>
      </div>
    );
  return text === undefined ? <DocumentLoader /> : children(text);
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

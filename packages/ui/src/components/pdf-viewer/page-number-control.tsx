import { useState } from "react";
import { Button } from "../button";
import { Input } from "../input";

/** The whole number in a text, kept within the document; nothing for any other text. */
export function typedPage(text: string, numPages: number): number | undefined {
  const trimmed = text.trim();
  const page = Number(trimmed);
  if (!trimmed || !Number.isInteger(page)) return;
  return Math.min(Math.max(page, 1), Math.max(numPages, 1));
}

/** Shows the current page and goes to a typed one. */
export function PDFViewerPageNumberControl({
  activePage,
  controlsDisabled,
  numPages,
  onPageChange,
}: {
  activePage: number;
  controlsDisabled: boolean;
  numPages: number;
  onPageChange: (pageNumber: number) => void;
}) {
  const [text, setText] = useState<string | null>(null);
  const [isLeftByKey, setIsLeftByKey] = useState(false);
  const shownPage = numPages > 0 ? activePage : 1;

  const type = (typed: string) => {
    setText(typed);
    const page = typedPage(typed, numPages);
    if (page !== undefined) onPageChange(page);
  };

  return (
    <div className="flex items-center gap-1.5 text-sm whitespace-nowrap text-muted-foreground tabular-nums">
      Page
      {text === null ? (
        <Button
          variant="ghost"
          size="sm"
          className="min-w-8 px-2"
          aria-label={`Current page ${shownPage}. Edit page number`}
          disabled={controlsDisabled || numPages === 0}
          // Keyboard users keep their place in the toolbar.
          autoFocus={isLeftByKey}
          onClick={() => {
            setIsLeftByKey(false);
            setText(String(shownPage));
          }}
        >
          {shownPage}
        </Button>
      ) : (
        <Input
          aria-label="Page number"
          inputMode="numeric"
          pattern="[0-9]*"
          size="sm"
          autoFocus
          className="w-14 [&_input]:text-center"
          value={text}
          onFocus={(event) => event.currentTarget.select()}
          onChange={(event) => type(event.currentTarget.value)}
          onKeyDown={(event) => {
            if (event.key !== "Enter" && event.key !== "Escape") return;
            // A dialog around the viewer stays open.
            event.stopPropagation();
            // The key would press the button that takes the focus.
            event.preventDefault();
            setIsLeftByKey(true);
            event.currentTarget.blur();
          }}
          onBlur={() => setText(null)}
        />
      )}
      <span>of {numPages || "–"}</span>
    </div>
  );
}

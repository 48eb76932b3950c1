/*
 * Searches a PDF from a toolbar popover and steps through the hits. Typed text waits out a pause,
 * then a run asks the search plugin for all pages, goes to the first hit and hands its position to
 * the caller's scrollTo. Enter and the arrow buttons move on from there. Runs and stops share one
 * request counter, so the answer to an outdated search changes nothing.
 */
import { useScrollCapability } from "@embedpdf/plugin-scroll/react";
import { useSearch } from "@embedpdf/plugin-search/react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { Button } from "../button";
import { ArrowLeft16 } from "../icons/16px/arrow-left";
import { ArrowRight16 } from "../icons/16px/arrow-right";
import { MagnifyingGlass } from "../icons/16px/magnifying-glass";
import { Input } from "../input";
import { Popover, PopoverContent, PopoverTrigger } from "../plain-popover";
import { ToolbarTooltip } from "./toolbar-tooltip";

/** The pause after the last letter before the document is searched. */
const PDF_SEARCH_DEBOUNCE_MS = 300;

export type ScrollToPoint = (pageNumber: number, point: { x: number; y: number } | undefined, alignY: number) => void;

function useDocumentSearch(documentId: string, scrollTo: ScrollToPoint) {
  const { state, provides: search } = useSearch(documentId);
  const { provides: scroll } = useScrollCapability();
  const [text, setText] = useState("");
  // The trimmed text of the latest run. It lets the status tell a search without hits from no
  // search at all.
  const [lastQuery, setLastQuery] = useState("");
  const [searching, setSearching] = useState(false);
  /** Only the newest search may scroll or end the searching. */
  const request = useRef(0);
  const wait = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, a pause still running at unmount would start a search for a control that is
  // gone.
  useEffect(() => () => clearTimeout(wait.current), []);

  // Reads the plugin's state at the moment of the call, because the state of the last render can
  // be older than the search that just ended. An index without a result scrolls nowhere.
  const show = (index: number) => {
    const result = search?.getState().results[index];
    if (!result || !scroll) return;
    // A hit can have several rectangles, and the first one decides where to scroll. Result pages
    // count from 0 and scrollTo from 1, so pageIndex 4 becomes page 5.
    const [rect] = result.rects;
    scrollTo(result.pageIndex + 1, rect?.origin, 30);
  };

  const stop = () => {
    clearTimeout(wait.current);
    // Makes a search under way outdated, so its answer can neither scroll nor touch the searching
    // flag after the text was cleared.
    request.current += 1;
    setLastQuery("");
    setSearching(false);
    search?.stopSearch();
  };

  const run = (typed: string) => {
    // Enter can start a run while the pause is still on; the pending timer would search the same
    // text a second time.
    clearTimeout(wait.current);
    const query = typed.trim();
    if (!query || !search) return stop();
    // If two runs take the numbers 1 and 2 and the answer to 1 comes last, 1 no longer equals the
    // counter and that answer is dropped.
    const own = ++request.current;
    const isNewest = () => own === request.current;
    setLastQuery(query);
    setSearching(true);
    search.startSearch();
    search.searchAllPages(query).wait(
      ({ total }) => {
        if (!isNewest()) return;
        // The plugin makes the first hit the active one and returns its index, which show then
        // scrolls to.
        if (total > 0) show(search.goToResult(0));
        setSearching(false);
      },
      () => isNewest() && setSearching(false),
    );
  };

  return {
    text,
    searching,
    lastQuery,
    total: state.total,
    active: state.activeResultIndex,
    run: () => run(text),
    type: (typed: string) => {
      setText(typed);
      // Blank text ends the search at once, without the pause.
      if (!typed.trim()) return stop();
      clearTimeout(wait.current);
      // Set before the pause, so the status doesn't claim "No results" for text that was not
      // searched yet. It also disables both arrow buttons meanwhile.
      setSearching(true);
      wait.current = setTimeout(() => run(typed), PDF_SEARCH_DEBOUNCE_MS);
    },
    clear: () => {
      setText("");
      stop();
    },
    // The plugin chooses the neighbouring hit and returns its index; this code only scrolls there.
    step: (direction: "next" | "previous") => {
      if (!search || state.total === 0) return;
      show(direction === "next" ? search.nextResult() : search.previousResult());
    },
  };
}

/** Finds text in the document; its highlights stay when the popover is closed. */
export function PDFViewerSearchControl({
  documentId,
  controlsDisabled,
  scrollTo,
}: {
  documentId: string;
  controlsDisabled: boolean;
  scrollTo: ScrollToPoint;
}) {
  const search = useDocumentSearch(documentId, scrollTo);
  const { searching, total, text } = search;

  // With hits, Enter goes to the next and Shift+Enter to the previous one. Without hits it
  // searches immediately and skips the rest of the pause.
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    if (total > 0) search.step(event.shiftKey ? "previous" : "next");
    else if (text.trim()) search.run();
  };

  return (
    <Popover>
      <ToolbarTooltip label="Search text">
        <PopoverTrigger
          render={<Button variant="ghost" size="icon-sm" />}
          aria-label="Search text"
          disabled={controlsDisabled}
        >
          <MagnifyingGlass />
        </PopoverTrigger>
      </ToolbarTooltip>
      <PopoverContent align="end" className="gap-3">
        <Input
          placeholder="Search text"
          aria-label="Search text"
          value={text}
          onChange={(event) => search.type(event.currentTarget.value)}
          onKeyDown={pressKey}
        />
        <div className="flex items-center gap-1.5">
          <output className="min-w-0 flex-1 truncate text-xs text-muted-foreground tabular-nums">
            {total > 0 ? (
              <>
                <span className="text-primary">{search.active + 1}</span> / {total}
              </>
            ) : (
              idleStatus(search)
            )}
          </output>
          <Button
            variant="outline"
            size="icon-sm"
            aria-label="Previous result"
            disabled={searching || total === 0}
            onClick={() => search.step("previous")}
          >
            <ArrowLeft16 />
          </Button>
          <Button
            variant="outline"
            size="icon-sm"
            aria-label="Next result"
            disabled={searching || total === 0}
            onClick={() => search.step("next")}
          >
            <ArrowRight16 />
          </Button>
        </div>
        <Button variant="outline" size="sm" className="self-end" onClick={search.clear}>
          Clear
        </Button>
      </PopoverContent>
    </Popover>
  );
}

/**
 * Shown only while the total is 0. A running search comes first, since lastQuery may still be that
 * of an earlier run.
 */
function idleStatus({ searching, lastQuery }: { searching: boolean; lastQuery: string }) {
  if (searching) return "Searching";
  return lastQuery ? "No results" : "No search";
}

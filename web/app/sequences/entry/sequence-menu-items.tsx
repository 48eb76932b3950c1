import { api } from "@velto/backend/convex/_generated/api";
import { Flow16 } from "@velto/ui/components/icons/16px/flow";
import { Loader } from "@velto/ui/components/loader";
import { MenuItem, MenuLabel } from "@velto/ui/components/menu";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useEffectEvent, useRef } from "react";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";

export type SequenceChoice = Pick<
  FunctionReturnType<typeof api.outboundSequences.list>["page"][number],
  "_id" | "name"
>;

export const SequenceMenuItem = ({ name, onClick }: { name: string; onClick: () => void }) => (
  <MenuItem onClick={onClick}>
    <Flow16 />
    <MenuLabel>{name}</MenuLabel>
  </MenuItem>
);

const Note = ({ children }: { children: string }) => (
  <MenuItem disabled>
    <MenuLabel>{children}</MenuLabel>
  </MenuItem>
);

const PAGE = 20;

/** All sequences, read while their menu is open. */
export function SequenceMenuItems({ onChoose }: { onChoose: (sequence: SequenceChoice) => void }) {
  const { results, status, loadMore } = usePaginatedQuery(api.outboundSequences.list, {}, { initialNumItems: PAGE });
  if (status === "LoadingFirstPage") return <Note>Loading Sequences…</Note>;
  if (status === "Exhausted" && results.length === 0) return <Note>No Sequences Available</Note>;
  return (
    <>
      {results.map((sequence) => (
        <SequenceMenuItem key={sequence._id} name={sequence.name} onClick={() => onChoose(sequence)} />
      ))}
      {status !== "Exhausted" && <MoreSequences canLoad={status === "CanLoadMore"} onLoad={() => loadMore(PAGE)} />}
    </>
  );
}

/** Asks for more when the end of the menu comes near. */
function MoreSequences({ canLoad, onLoad }: { canLoad: boolean; onLoad: () => void }) {
  const end = useRef<HTMLOutputElement>(null);
  const load = useEffectEvent(onLoad);
  useEffect(() => {
    if (!canLoad) return;
    const root = end.current!.closest("[role=menu]");
    const observer = new IntersectionObserver((entries) => entries.some((entry) => entry.isIntersecting) && load(), {
      ...{ root, rootMargin: "0px 0px 100px" },
    });
    observer.observe(end.current!);
    return () => observer.disconnect();
  }, [canLoad]);
  return (
    <output ref={end} aria-label="Loading sequences" className="flex h-9 items-center justify-center">
      <Loader aria-hidden="true" />
    </output>
  );
}

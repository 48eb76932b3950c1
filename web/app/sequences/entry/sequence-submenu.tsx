import { api } from "@velto/backend/convex/_generated/api";
import { Flow16 } from "@velto/ui/components/icons/16px/flow";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuSubmenuRoot,
  MenuSubmenuTrigger,
} from "@velto/ui/components/menu";
import type { FunctionReturnType } from "convex/server";
import type { ReactNode } from "react";
import { LoadMore } from "@/components/list/load-more";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";

export type SequenceChoice = Pick<
  FunctionReturnType<typeof api.outboundSequences.list>["page"][number],
  "_id" | "name"
>;

interface SequenceSubmenuProps {
  label: string;
  align: "start" | "end";
  disabled?: boolean;
  children: ReactNode;
}

export const SequenceSubmenu = ({ label, align, disabled, children }: SequenceSubmenuProps) => (
  <MenuSubmenuRoot>
    <MenuSubmenuTrigger disabled={disabled}>
      <Flow16 />
      <MenuLabel>{label}</MenuLabel>
    </MenuSubmenuTrigger>
    <MenuPortal>
      <MenuPositioner side="right" align={align} sideOffset={4}>
        <MenuPopup aria-label={label} className="max-h-80 min-w-48">
          {children}
        </MenuPopup>
      </MenuPositioner>
    </MenuPortal>
  </MenuSubmenuRoot>
);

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

/**
 * All sequences. They are loaded while the parent menu is open, because a submenu keeps the size with which it opens.
 */
export function AddToSequence({ onChoose }: { onChoose: (sequence: SequenceChoice) => void }) {
  const { results, status, loadMore } = usePaginatedQuery(api.outboundSequences.list, {}, { initialNumItems: PAGE });
  return (
    <SequenceSubmenu label="Add to Sequence" align="end">
      {status === "LoadingFirstPage" && <Note>Loading Sequences…</Note>}
      {status === "Exhausted" && results.length === 0 && <Note>No Sequences Available</Note>}
      {results.map((sequence) => (
        <SequenceMenuItem key={sequence._id} name={sequence.name} onClick={() => onChoose(sequence)} />
      ))}
      {(status === "CanLoadMore" || status === "LoadingMore") && (
        <LoadMore
          label="Loading sequences"
          canLoad={status === "CanLoadMore"}
          onLoad={() => loadMore(PAGE)}
          reach={100}
        />
      )}
    </SequenceSubmenu>
  );
}

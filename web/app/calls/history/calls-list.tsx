import { Empty, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { CallIncoming16 } from "@velto/ui/components/icons/16px/call-incoming";
import { Item, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { Timestamp } from "@velto/ui/components/timestamp";
import { formatMessageTimestamp } from "@velto/ui/lib/text/relative-date";
import { LoadMore } from "@/components/list/load-more";
import { VirtualList } from "@/components/list/virtual-list";
import { Link } from "@/lib/navigation/link";
import { CallerAvatar } from "../caller-avatar";
import { callTexts, type PastCall } from "./call-texts";
import { CallsListSkeleton } from "./calls-list-skeleton";

interface CallsListProps {
  results: readonly PastCall[];
  isLoading: boolean;
  hasNextPage: boolean;
  onLoadMore: () => void;
  selectedCallId: string;
  onSelect: (id: string) => void;
}

export function CallsList({ results, isLoading, hasNextPage, onLoadMore, selectedCallId, onSelect }: CallsListProps) {
  if (results.length === 0) return isLoading ? <CallsListSkeleton /> : <NoCalls />;
  return (
    <div role="group" aria-label="Calls">
      <VirtualList rows={results} keyOf={({ _id }) => _id} rowHeight={60}>
        {(call) => <CallRow call={call} isSelected={call._id === selectedCallId} onSelect={onSelect} />}
      </VirtualList>
      {(hasNextPage || isLoading) && (
        <LoadMore label="Loading calls" canLoad={hasNextPage} onLoad={onLoadMore} reach={400} />
      )}
    </div>
  );
}

const NoCalls = () => (
  <Empty>
    <EmptyHeader>
      <EmptyMedia variant="icon">
        <CallIncoming16 />
      </EmptyMedia>
      <EmptyTitle>No Calls</EmptyTitle>
      <EmptyDescription>Your calls appear here.</EmptyDescription>
    </EmptyHeader>
  </Empty>
);

interface CallRowProps {
  call: PastCall;
  isSelected: boolean;
  onSelect: (id: string) => void;
}

function CallRow({ call, isSelected, onSelect }: CallRowProps) {
  const { name, description } = callTexts(call, "Unknown caller");
  return (
    <Item
      size="sm"
      variant="row"
      aria-current={isSelected || undefined}
      render={
        <Link
          href={`/calls?callId=${call._id}`}
          replace
          onNavigate={(event) => {
            event.preventDefault();
            onSelect(call._id);
          }}
        />
      }
    >
      <ItemMedia>
        <CallerAvatar id={call.personKey} name={name} size="default" />
      </ItemMedia>
      <ItemContent className="gap-0">
        <ItemTitle>
          <span className="flex-1 truncate">{name}</span>
          <Timestamp
            date={call.startedAt ?? call._creationTime}
            className="shrink-0 text-xs font-normal text-muted-foreground"
          >
            {(date) => formatMessageTimestamp(date.getTime())}
          </Timestamp>
        </ItemTitle>
        <ItemDescription className="line-clamp-1 break-all">{description}</ItemDescription>
      </ItemContent>
    </Item>
  );
}

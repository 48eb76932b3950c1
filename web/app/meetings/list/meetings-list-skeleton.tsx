import { Skeleton as Block } from "@velto/ui/components/block-skeleton";
import { Item, ItemContent, ItemDescription, ItemMedia, ItemTitle } from "@velto/ui/components/item";
import { Skeleton } from "@velto/ui/components/skeleton";
import { preloadable } from "@/lib/data/preloadable";

const ROWS = [0, 1, 2];

export const MeetingsListSkeleton = preloadable(function MeetingsListSkeleton() {
  return (
    <div aria-busy="true">
      <span role="status" className="sr-only">
        Loading meetings…
      </span>
      <div aria-hidden="true">
        {ROWS.map((row) => (
          <Item key={row} size="sm" className="flex-nowrap px-3 py-2">
            <ItemMedia>
              <Block className="size-8 rounded-lg" />
            </ItemMedia>
            <ItemContent className="gap-1">
              <ItemTitle>
                <Skeleton>Meeting Title</Skeleton>
              </ItemTitle>
              <ItemDescription>
                <Skeleton>2:00 PM – 2:30 PM</Skeleton>
              </ItemDescription>
            </ItemContent>
          </Item>
        ))}
      </div>
    </div>
  );
});

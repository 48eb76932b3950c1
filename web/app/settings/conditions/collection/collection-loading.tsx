import { Skeleton } from "@velto/ui/components/block-skeleton";
import { preloadable } from "@/lib/data/preloadable";
import { CollectionHeading, TemplateGrid, Toolbar } from "./collection-parts";
import { categories } from "./condition-categories";
import { TemplateCard, TemplateCardHeader } from "./template-card";

export const TemplatesSkeleton = preloadable(function TemplatesSkeleton() {
  return (
    <section aria-busy="true" aria-label="Loading condition templates">
      <output className="sr-only">Loading condition templates…</output>
      <TemplateGrid aria-hidden="true" inert>
        {["1", "2", "3", "4", "5", "6"].map((card) => (
          <TemplateCard key={card} className="pointer-events-none">
            <TemplateCardHeader>
              <Skeleton className="size-10 rounded-lg" />
              <Skeleton className="h-6 w-16" />
            </TemplateCardHeader>
            <div className="flex flex-col gap-2 py-1">
              <Skeleton className="h-4 w-40" />
              <Skeleton className="h-3.5 w-full" />
              <Skeleton className="h-3.5 w-2/3" />
            </div>
          </TemplateCard>
        ))}
      </TemplateGrid>
    </section>
  );
});

/** The page while its templates load. */
export const ConditionsCollectionSkeleton = preloadable<{ library?: boolean }>(function ConditionsCollectionSkeleton({
  library = false,
}) {
  return (
    <>
      <CollectionHeading library={library} />
      <Toolbar aria-hidden="true" inert>
        <div className="flex gap-1">
          {Object.values(categories).map((name) => (
            <Skeleton key={name} className="h-8 rounded-full px-3 text-sm text-transparent">
              {name}
            </Skeleton>
          ))}
        </div>
        <Skeleton className="h-8 w-48" />
      </Toolbar>
      <TemplatesSkeleton />
    </>
  );
});

import { Skeleton } from "@velto/ui/components/block-skeleton";
import { SettingsSkeleton } from "@/components/settings/settings-fields";

export const PeopleListLoading = () => (
  <SettingsSkeleton status="Loading people…">
    <div className="flex flex-col gap-3">
      <Skeleton className="h-8 w-full" />
      {["w-32", "w-40", "w-28", "w-36"].map((width) => (
        <div key={width} className="flex items-center gap-3 py-2.5">
          <Skeleton className="size-8 rounded-full" />
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className={`h-4 ${width}`} />
            <Skeleton className="h-3.5 w-48" />
          </div>
          <Skeleton className="h-7 w-20 md:w-28" />
          <Skeleton className="h-7 w-24 md:w-32" />
        </div>
      ))}
    </div>
  </SettingsSkeleton>
);

import { Skeleton } from "@velto/ui/components/block-skeleton";
import { SettingsSkeleton } from "@/components/settings/settings-fields";
import { SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";

export const MembersLoading = () => (
  <SettingsSkeleton status="Loading members…">
    <SettingsShellHeader>
      <SettingsShellTitle>Members</SettingsShellTitle>
      <Skeleton className="h-8 w-27 justify-self-end rounded-4xl" />
    </SettingsShellHeader>
    <div className="flex flex-col">
      {["w-32", "w-40", "w-28", "w-36"].map((width) => (
        <div key={width} className="flex items-center gap-3 py-2.5">
          <Skeleton className="size-8 rounded-full" />
          <div className="flex flex-1 flex-col gap-1.5">
            <Skeleton className={`h-4 ${width}`} />
            <Skeleton className="h-3.5 w-48" />
          </div>
          <Skeleton className="h-7 w-36" />
        </div>
      ))}
    </div>
  </SettingsSkeleton>
);

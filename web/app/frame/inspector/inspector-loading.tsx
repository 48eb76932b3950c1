import { Loader } from "@velto/ui/components/loader";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";
import { InspectorLayout } from "./inspector-layout";

export const InspectorLoading = preloadable(function InspectorLoading() {
  return (
    <InspectorLayout>
      <TopBar aria-hidden />
      <div className="text-muted-foreground flex flex-1 items-center justify-center">
        <Loader />
      </div>
    </InspectorLayout>
  );
});

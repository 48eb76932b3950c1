import { Breadcrumb, BreadcrumbItem, BreadcrumbList, BreadcrumbPage } from "@velto/ui/components/breadcrumb";
import { Skeleton } from "@velto/ui/components/skeleton";
import { preloadable } from "@/lib/data/preloadable";

/** Three crumbs that are still to come. */
export const CrumbsSkeleton = preloadable(function CrumbsSkeleton() {
  return (
    <Breadcrumb aria-hidden>
      <BreadcrumbList>
        {["first", "second", "third"].map((crumb) => (
          <BreadcrumbItem key={crumb}>
            <BreadcrumbPage>
              <Skeleton>Settings</Skeleton>
            </BreadcrumbPage>
          </BreadcrumbItem>
        ))}
      </BreadcrumbList>
    </Breadcrumb>
  );
});

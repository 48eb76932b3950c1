import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import {
  SettingsShell,
  SettingsShellAction,
  SettingsShellHeader,
  SettingsShellTitle,
} from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import type { SearchRecord } from "@/lib/navigation/location";
import { Show } from "@/lib/rights/show";
import { openNewInternalProduct } from "./open-internal-product";
import { ProductsPageClient } from "./products-client";
import { ProductsLoading } from "./products-loading";
import { productsRequest, productsSearchParamsCache } from "./products-search";

const CreateInternalProductButton = () => (
  <Suspense>
    <Show when="mayAdminister">
      <SettingsShellAction aria-label="Create Internal Product" onClick={openNewInternalProduct} />
    </Show>
  </Suspense>
);

export const LoanProductsSettingsPage = preloadable<{ searchParams?: SearchRecord }>(function LoanProductsSettingsPage({
  searchParams,
}) {
  const { q } = productsSearchParamsCache.parse(searchParams);
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Products</SettingsShellTitle>
        <CreateInternalProductButton />
      </SettingsShellHeader>
      <PreloadBoundary preloads={[queryPreload(api.productPricing.list, productsRequest(q))]}>
        <Suspense fallback={<ProductsLoading />}>
          <ProductsPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});

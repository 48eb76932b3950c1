import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { QuestionMark16 } from "@velto/ui/components/icons/16px/question-mark";
import { Input } from "@velto/ui/components/input";
import { useQueryState } from "nuqs";
import { useDeferredValue } from "react";
import { ClearSearch } from "@/components/list/clear-search";
import { useFastQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";
import { InternalProductCard } from "./internal-product-card";
import { openNewInternalProduct } from "./open-internal-product";
import { productsRequest, productsSearchParams } from "./products-search";

export function ProductsPageClient() {
  const { mayAdminister } = useRights();
  const [q, setQ] = useQueryState("q", productsSearchParams.q);
  // Keeps the old cards until the new results arrive, and with them the search field, which has the focus.
  const answered = useDeferredValue(q);
  const products = useFastQuery(api.productPricing.list, productsRequest(answered));

  if (products.length === 0 && !answered.trim())
    return (
      <Empty>
        <EmptyHeader>
          <EmptyMedia variant="icon">
            <QuestionMark16 />
          </EmptyMedia>
          <EmptyTitle>No Products</EmptyTitle>
          <EmptyDescription>
            {mayAdminister
              ? "Create an internal product & choose which investor products to include."
              : "Your organization has not created any internal products yet."}
          </EmptyDescription>
        </EmptyHeader>
        {mayAdminister && (
          <EmptyContent>
            <Button variant="outline" onClick={openNewInternalProduct}>
              <Plus /> Create Product
            </Button>
          </EmptyContent>
        )}
      </Empty>
    );
  return (
    <>
      <ProductsSearch value={q} onValueChange={(text) => void setQ(text || null)} />
      {products.map((product) => (
        <InternalProductCard key={product._id} product={product} canManage={mayAdminister} />
      ))}
      {products.length === 0 && (
        <Empty>
          <EmptyHeader>
            <EmptyTitle>No Results</EmptyTitle>
            <EmptyDescription>Try a different product name, investor, or code.</EmptyDescription>
          </EmptyHeader>
          <EmptyContent>
            <ClearSearch onClear={() => void setQ(null)}>
              <Cross />
            </ClearSearch>
          </EmptyContent>
        </Empty>
      )}
    </>
  );
}

const PLACEHOLDER = "Search products, investors, or codes…";

export function ProductsSearch({ value, onValueChange }: { value: string; onValueChange?: (text: string) => void }) {
  return (
    <div className="relative">
      <MagnifyingGlass className="pointer-events-none absolute inset-y-0 start-3 z-10 my-auto size-4 text-muted-foreground" />
      <Input
        type="search"
        className="[&_input]:ps-9"
        aria-label="Search products by name, investor, or code"
        placeholder={PLACEHOLDER}
        readOnly={!onValueChange}
        value={value}
        onValueChange={(text) => onValueChange?.(text)}
      />
    </div>
  );
}

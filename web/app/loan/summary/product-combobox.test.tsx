import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { ProductCombobox, type ProductOption } from "./product-combobox";

const product = (id: string, name: string, reasons: string[]) =>
  ({
    id,
    name,
    reasons,
    group: "eligible",
    hasRates: true,
    needsSetup: false,
    setupRequirements: [],
  }) as unknown as ProductOption;

it("takes a typed product that has notes when Tab leaves the list", async () => {
  const products = [
    product("a", "15 Year Fixed", []),
    product("b", "FHA 30 Year Fixed", ["This changes the loan type."]),
  ];
  const chosen: string[] = [];
  await render(<ProductCombobox products={products} value="a" onValueChange={(id) => chosen.push(id)} />);
  await page.getByRole("combobox").click();
  await userEvent.keyboard("fha");
  await expect.element(page.getByRole("option")).toHaveAttribute("data-highlighted");
  await userEvent.keyboard("{Tab}");
  expect(chosen).toEqual(["b"]);
});

it("tells a company without products from a search that finds none", async () => {
  const list = (products: ProductOption[]) => (
    <ProductCombobox products={products} value={undefined} onValueChange={() => {}} />
  );
  const screen = await render(list([]));
  await page.getByRole("combobox").click();
  await expect.element(page.getByText("No products yet.")).toBeVisible();
  await screen.rerender(list([product("a", "15 Year Fixed", [])]));
  await userEvent.keyboard("fha");
  await expect.element(page.getByText("No matching products.")).toBeVisible();
});

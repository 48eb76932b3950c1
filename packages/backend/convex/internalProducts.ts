import { memberQuery } from "./lib/functions";
import { productsOnShelf } from "./lib/pricing/shelf";

/** The loan products, by name. */
export const list = memberQuery({
  right: "staff",
  otherwise: [],
  args: {},
  handler: async (ctx) => {
    const products = await productsOnShelf(ctx, ctx.caller.organization._id);
    return products
      .map(({ id, name, assertions }) => ({ id, name, assertions }))
      .sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id));
  },
});

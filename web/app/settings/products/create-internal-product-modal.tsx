import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { z } from "zod";
import { CancelButton, useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { DialogForm } from "@/components/form/dialog-form";
import { useAppForm } from "@/components/form/form-hook";
import { useFailureLine } from "@/lib/data/use-failure-line";
import { InvestorProductPicker } from "./investor-product-picker";
import { type InternalProductRow, useSaveInternalProduct } from "./product-writes";

const LONGEST_NAME = 120;

const productSchema = z.object({
  name: z
    .string()
    .refine((name) => name.trim().length > 0, "Product name is required")
    .refine((name) => name.trim().length <= LONGEST_NAME, `Use ${LONGEST_NAME} characters or fewer`),
  investorProductIds: z.array(z.string()),
});

/**
 * Scrolls to the reason of a refusal, which would otherwise be out of sight below the long list of investor products.
 */
const bringIntoView = (line: HTMLElement | null) => line?.scrollIntoView({ block: "nearest" });

/** Creates a product, or changes the given one. The dialog stays open until the product is stored. */
export function CreateInternalProductModal({ product }: { product?: InternalProductRow }) {
  const closeDialog = useCloseDialog();
  const [error, setError] = useFailureLine("Couldn't Save Product");
  const save = useSaveInternalProduct(product, {
    advice: "Couldn't save this product. Try again.",
    onFailure: setError,
  });
  const form = useAppForm({
    defaultValues: { name: product?.name ?? "", investorProductIds: product?.investorProductIds ?? [] },
    validators: { onDynamic: productSchema },
    onSubmit: async ({ value }) => {
      setError(null);
      const id = await save({ id: product?._id, enabled: product?.enabled ?? true, ...value });
      if (id !== undefined) closeDialog();
    },
  });
  return (
    <DialogForm onSubmit={() => form.handleSubmit()}>
      <DialogBody className="flex flex-col gap-5">
        <form.AppField name="name">
          {(field) => (
            <field.TextField
              label="Product Name"
              description="This is the name to represent this product internally."
              autoFocus
              required
              autoComplete="off"
              maxLength={LONGEST_NAME}
            />
          )}
        </form.AppField>
        <form.AppField name="investorProductIds">
          {(field) => <InvestorProductPicker value={field.state.value} onValueChange={field.handleChange} />}
        </form.AppField>
        {error && (
          <p ref={bringIntoView} role="alert" className="text-sm text-destructive-foreground">
            {error}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        <CancelButton />
        <form.AppForm>
          <form.SubscribeButton label={product ? "Save Product" : "Create Product"} />
        </form.AppForm>
      </DialogFooter>
    </DialogForm>
  );
}

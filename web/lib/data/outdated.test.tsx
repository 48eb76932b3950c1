import { ToastProvider } from "@velto/ui/components/toast";
import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { desktop } from "@/lib/desktop";
import { readableError } from "./readable-error";

test("a function that fails without a reason has the window tell that the server was updated", async () => {
  const ask = vi
    .spyOn(desktop, "apiRequest")
    .mockResolvedValue({ status: 200, body: JSON.stringify({ release: "newer" }) });
  await render(<ToastProvider>{null}</ToastProvider>);
  readableError(new ConvexError("Choose the property's state."));
  expect(ask).not.toHaveBeenCalled();
  readableError(new Error("[CONVEX Q(tasks:list)] [Request ID: 1] Server Error"));
  await expect.element(page.getByRole("dialog", { name: "Update Velto" })).toBeVisible();
  ask.mockRestore();
});

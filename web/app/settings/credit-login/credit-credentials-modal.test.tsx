import { ToastProvider } from "@velto/ui/components/toast";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { BackendError } from "@/lib/data/readable-error";
import { SignedIn } from "@/testing/signed-in";
import { CreditCredentialsModal } from "./credit-credentials-modal";

test("a member who has closed the dialog by then still reads that the agency refused the login", async () => {
  let refuse!: (reason: Error) => void;
  const backend = { action: () => new Promise((_, fail) => (refuse = fail)) };
  const withDialog = (isOpen: boolean) => (
    <ToastProvider>
      <SignedIn backend={backend}>
        {isOpen && <CreditCredentialsModal connectionId={"agency" as never} purpose="user" />}
      </SignedIn>
    </ToastProvider>
  );
  const { rerender } = await render(withDialog(true));
  await page.getByLabelText("Username").fill("nora");
  await page.getByLabelText("Password").fill("secret");
  await userEvent.click(page.getByRole("button", { name: "Connect" }));
  await expect.poll(() => refuse).toBeDefined();
  await rerender(withDialog(false));
  refuse(new BackendError("The agency doesn't know this login.", { cause: undefined }));
  await expect.element(page.getByText("The agency doesn't know this login.")).toBeVisible();
});

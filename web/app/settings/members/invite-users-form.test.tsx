import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { roles } from "./invitation-roles";
import { InviteUsersForm } from "./invite-users-form";
import type { InvitationBatch } from "./member-invitations";

const field = () => page.getByRole("combobox", { name: "Email Addresses" });
const chips = () =>
  page
    .getByRole("button", { name: /^Remove / })
    .all()
    .map((button) => button.element().getAttribute("aria-label")!.slice(7));

function paste(text: string) {
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", text);
  field()
    .element()
    .dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
}

test("a pasted list becomes addresses, and what is none stays to be mended", async () => {
  const onSubmit = vi.fn<(batch: InvitationBatch) => void>();
  await render(<InviteUsersForm onSubmit={onSubmit} />);
  await userEvent.click(field());
  paste("Avery@Example.com, a@b;rowan@example.com\n");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Enter a valid email address: a@b");
  await expect.element(field()).toHaveValue("a@b");
  expect(chips()).toEqual(["avery@example.com", "rowan@example.com"]);
  await userEvent.click(page.getByRole("button", { name: "Send Invitations" }));
  expect(onSubmit).not.toHaveBeenCalled();

  await field().fill("avery@example.com");
  await userEvent.keyboard("{Enter}");
  await expect.element(field()).toHaveValue("");
  await field().fill("rowan");
  (field().element() as HTMLInputElement).select();
  paste("rowan@example.com");
  await expect.element(field()).toHaveValue("");
  // When the input is empty, Enter sends the form, and only once.
  await userEvent.keyboard("quinn@example.com{Tab}");
  await userEvent.click(field());
  await userEvent.keyboard("{Enter}{Enter}");
  const emails = ["avery@example.com", "rowan@example.com", "quinn@example.com"];
  expect(onSubmit.mock.calls).toEqual([
    [{ emails, role: { label: "Loan Officer", value: "loan_officer" }, resend: false }],
  ]);
});

test("one press sends, also what is still being typed", async () => {
  const onSubmit = vi.fn<(batch: InvitationBatch) => void>();
  const batch = { emails: ["rowan@example.com"], role: roles[0], resend: false };
  await render(
    <div style={{ width: 300 }}>
      <InviteUsersForm initial={batch} onSubmit={onSubmit} />
    </div>,
  );
  await field().fill("avery@example.com");
  await userEvent.click(page.getByRole("button", { name: "Send Invitations" }));
  expect(onSubmit).toHaveBeenCalledWith({ ...batch, emails: ["rowan@example.com", "avery@example.com"] });
});

test("another try goes to the same people in the same role", async () => {
  const onSubmit = vi.fn<(batch: InvitationBatch) => void>();
  const role = { label: "Manager", value: "manager" } as const;
  const batch = { emails: ["rowan@example.com"], role, resend: true };
  await render(<InviteUsersForm initial={batch} onSubmit={onSubmit} />);
  await expect.element(page.getByRole("combobox", { name: "Invitation Role" })).toBeDisabled();
  await userEvent.click(page.getByRole("button", { name: "Send Invitations" }));
  expect(onSubmit).toHaveBeenCalledWith(batch);
});

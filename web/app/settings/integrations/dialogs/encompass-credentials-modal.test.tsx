import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { GlobalDialog, globalDialog } from "@/app/frame/dialogs/global-dialog";
import { desktop } from "@/lib/desktop";
import { openRouter, WithRouter } from "@/testing/with-router";
import { EncompassCredentialsModal } from "./encompass-credentials-modal";
import { encompassDefaults } from "./encompass-form";

const answers = [
  { status: "error", message: "The credentials were refused." },
  { status: "success", clientSecretEncrypted: "sealed 1", passwordEncrypted: "sealed 2" },
];

test("both steps keep what was typed, and only a login that was taken is stored", async () => {
  const saved = vi.fn(async (_function: unknown, _args: unknown) => "c1");
  const asked = vi
    .spyOn(desktop, "apiRequest")
    .mockImplementation(async () => ({ status: 200, body: JSON.stringify(answers.shift()) }));
  const client = { mutation: saved } as unknown as ConvexReactClient;
  await render(
    <ConvexProvider client={client}>
      <WithRouter router={openRouter("/settings/integrations").router}>
        <GlobalDialog />
      </WithRouter>
    </ConvexProvider>,
  );
  const content = <EncompassCredentialsModal connection={undefined} defaultValues={encompassDefaults} />;
  globalDialog.openWithPayload({ title: "Connect Encompass", content });
  const next = page.getByRole("button", { name: "Enter User Credentials" });
  await userEvent.click(next);
  await expect.element(page.getByText("Enter your client secret.")).toBeVisible();
  await page.getByLabelText("Client ID").fill("client");
  // A secret may contain spaces.
  await page.getByLabelText("Client Secret").fill(" ");
  await page.getByLabelText("Instance ID").fill("BE1");
  await userEvent.click(next);
  await page.getByLabelText("Username").fill("amelia");
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByLabelText("Client ID")).toHaveValue("client");
  await userEvent.click(next);
  await expect.element(page.getByLabelText("Username")).toHaveValue("amelia");
  await page.getByLabelText("Password").fill("pass");

  const connect = page.getByRole("button", { name: "Connect Encompass" });
  await userEvent.click(connect);
  const refusal = page.getByText("The credentials were refused. Check your credentials & try again.");
  await expect.element(refusal).toBeVisible();
  expect(saved).not.toHaveBeenCalled();
  await userEvent.click(connect);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  const login = { clientId: "client", clientSecret: " ", instanceId: "BE1", username: "amelia", password: "pass" };
  expect(JSON.parse(asked.mock.lastCall![0].body!)).toEqual({ operation: "testEllieMae", args: [login] });
  const { clientSecret: _, password: __, ...plain } = login;
  const secrets = { clientSecretEncrypted: "sealed 1", passwordEncrypted: "sealed 2" };
  const config = { category: "los", kind: "encompass", ...plain, ...secrets };
  expect(saved.mock.calls[0]?.[1]).toEqual({ config, status: "healthy" });
});

import { api } from "@velto/backend/convex/_generated/api";
import type { Id } from "@velto/backend/convex/_generated/dataModel";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { answer } from "@/testing/answer";
import { SignedIn } from "@/testing/signed-in";
import { RequestLetterDialog } from "./request-letter-dialog";

const id = (name: string) => name as Id<"loanPeople">;

test("when one of two borrowers couldn't be asked, the dialog says who was, and asks only the other again for this letter", async () => {
  answer(api.explanationRequests.hasPortal, {}, true);
  const asked: string[] = [];
  let refuses = true;
  const action = vi.fn(async (_action: unknown, { personId }: { personId: string }) => {
    asked.push(personId);
    if (personId === "ben" && refuses) throw new Error("The borrower portal didn't answer.");
  });
  await render(
    <SignedIn backend={{ action }}>
      <RequestLetterDialog
        loanId={"letters" as Id<"newLoans">}
        borrowers={[
          { _id: id("ada"), fullName: "Ada Thornquist" },
          { _id: id("ben"), fullName: "Ben Thornquist" },
        ]}
        primaryPersonId={id("ada")}
      />
    </SignedIn>,
  );
  await page.getByRole("checkbox", { name: "Ben" }).click();
  await page.getByPlaceholder("What should the borrower explain?").fill("The deposit of May");
  await page.getByRole("button", { name: "Request Letter" }).click();
  await expect.element(page.getByRole("checkbox", { name: "Ada Thornquist Letter requested" })).not.toBeChecked();
  await expect.element(page.getByRole("checkbox", { name: "Ben Thornquist", exact: true })).toBeChecked();
  await page.getByRole("button", { name: "Request Letter" }).click();
  await expect.poll(() => asked).toEqual(["ada", "ben", "ben"]);
  refuses = false;
  await page.getByRole("button", { name: "Request Letter" }).click();
  for (const name of ["Ada", "Ben"]) await expect.element(page.getByRole("checkbox", { name })).toBeChecked();
  localStorage.clear();
});

test("without a portal the borrower is asked by text or email", async () => {
  answer(api.explanationRequests.hasPortal, {}, false);
  const action = vi.fn(async (_action: unknown, _request: object) => {});
  const ada = { _id: id("ada"), fullName: "Ada Thornquist" };
  await render(
    <SignedIn backend={{ action }}>
      <RequestLetterDialog loanId={"text" as Id<"newLoans">} borrowers={[ada]} primaryPersonId={ada._id} />
    </SignedIn>,
  );
  await expect.element(page.getByText("No borrower portal is connected.")).toBeVisible();
  await page.getByPlaceholder("What should the borrower explain?").fill("The deposit of May");
  await page.getByRole("button", { name: "Send Text" }).click();
  await expect.poll(() => action.mock.calls[0]?.[1]).toMatchObject({ personId: "ada", by: "sms" });
  localStorage.clear();
});

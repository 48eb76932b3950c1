import { api } from "@velto/backend/convex/_generated/api";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { answer } from "@/testing/answer";
import { SignedIn } from "@/testing/signed-in";
import { NumberList } from "./number-list";
import { usePurchaseTelephonyNumber } from "./use-purchases";

const phoneNumber = "+16145550150";

/** Shows the page with these numbers in the company's system pool. */
const show = (...numbers: string[]) =>
  answer(
    api.telephonyNumbers.list,
    { searchQuery: undefined, type: "system", paginationOpts: { cursor: null, numItems: 40 } },
    {
      page: numbers.map((number) => ({ _id: number, number, assignment: { type: "system" }, enabled: true })),
      isDone: true,
      continueCursor: "",
    },
  );

function Screen() {
  const { markListed, purchaseNumber, purchases } = usePurchaseTelephonyNumber();
  return (
    <>
      <button onClick={() => void purchaseNumber({ phoneNumber, assignment: { type: "system" } })}>Buy</button>
      <NumberList
        canManage
        search=""
        type="system"
        purchases={purchases}
        onListed={markListed}
        onRetry={() => undefined}
      />
    </>
  );
}

test.for([
  ["added", () => Promise.resolve(null)],
  ["added without its set-up", () => Promise.reject(new Error("The carrier is away."))],
] as const)("a number that was %s stands in its list until it is moved away", async ([, action]) => {
  const backend = {
    connectionState: () => ({ isWebSocketConnected: true }),
    mutation: () => Promise.resolve(Date.now()),
    action,
  };
  show();
  const screen = await render(
    <SignedIn backend={backend}>
      <Screen />
    </SignedIn>,
  );
  const row = screen.getByText("(614) 555-0150");
  await screen.getByRole("button", { name: "Buy" }).click();
  await expect.element(row).toBeVisible();
  show(phoneNumber);
  await expect.element(screen.getByRole("button", { name: "Manage (614) 555-0150" })).toBeVisible();
  show();
  await expect.element(screen.getByText("No System Numbers")).toBeVisible();
  await expect.element(row).not.toBeInTheDocument();
});

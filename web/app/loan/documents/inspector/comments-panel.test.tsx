import { getFunctionName } from "convex/server";
import { useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { SignedIn } from "@/testing/signed-in";
import type { OpenDocument, PickedSpot } from "../records";
import { CommentsPanel } from "./comments-panel";
import { useReview } from "./use-review";

test("a comment waits for its spot, and leaves what is typed while it is sent", async () => {
  const sent: object[] = [];
  let store = () => {};
  const backend = {
    mutation: async (write: Parameters<typeof getFunctionName>[0], comment: object) => {
      if (getFunctionName(write) !== "documentReviewThreads:create") return;
      sent.push(comment);
      await new Promise<void>((resolve) => (store = resolve));
    },
  };
  let pick!: (spot: PickedSpot) => void;
  function Screen() {
    const [document] = useState({ entryId: "d1", commentable: true } as OpenDocument);
    const runAction = (_: string, action: () => Promise<unknown>) => action().then(() => true);
    const review = useReview({ loanKey: "LAK-030", document, list: undefined, runAction, showComments: () => {} });
    pick = review.pickSpot;
    return <CommentsPanel review={review} pendingAction={null} />;
  }
  await render(
    <SignedIn backend={backend}>
      <Screen />
    </SignedIn>,
  );
  await userEvent.click(page.getByRole("button", { name: "Add Comment" }));
  await userEvent.keyboard("gift");
  const send = page.getByRole("button", { name: "Add Comment" });
  await expect.element(send).toBeDisabled();
  const spot = { pageNumber: 2, x: 0.5, y: 0.5, renditionKey: "r1" };
  pick(spot);
  await userEvent.click(send);
  await expect.poll(() => sent).toMatchObject([{ anchor: spot, body: "gift" }]);
  const field = page.getByRole("textbox", { name: "New comment" });
  await userEvent.type(field, " letter");
  store();
  await expect.element(field).not.toBeInTheDocument();
  await userEvent.click(page.getByRole("button", { name: "Add Comment" }));
  await expect.element(field).toHaveValue(" letter");
});

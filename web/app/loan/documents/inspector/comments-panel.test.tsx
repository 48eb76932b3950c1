import { getFunctionName } from "convex/server";
import { useState } from "react";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { SignedIn } from "@/testing/signed-in";
import type { OpenDocument, PickedSpot } from "../records";
import { CommentsPanel } from "./comments-panel";
import { useReview } from "./use-review";

test("a comment that is typed before its spot is picked waits for it", async () => {
  const sent: object[] = [];
  const backend = {
    mutation: async (write: Parameters<typeof getFunctionName>[0], comment: object) => {
      if (getFunctionName(write) === "documentReviewThreads:create") sent.push(comment);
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
});

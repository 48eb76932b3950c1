import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { createPendingRequests } from "./pending-requests";

test("an ordered row stands on top until its stored row is listed, and never beside it", async () => {
  const requests = createPendingRequests<{ _id: string; loan: string }>();
  const Rows = ({ ids }: { ids: string[] }) => {
    const rows = ids.map((_id) => ({ _id, loan: "a" }));
    return (
      <output>
        {requests
          .useRows(rows, ({ loan }) => loan === "a")
          .map(({ _id }) => _id)
          .join(" ")}
      </output>
    );
  };
  const screen = await render(<Rows ids={["old"]} />);
  const shows = (text: string) => expect.element(screen.getByRole("status")).toHaveTextContent(text);
  requests.add([
    { _id: "pending-1", loan: "a" },
    { _id: "pending-2", loan: "b" },
  ]);
  await shows("pending-1 old");
  // The cached list may hold the same row while the order is on its way.
  await screen.rerender(<Rows ids={["pending-1", "old"]} />);
  await shows("pending-1 old");
  requests.confirm("pending-1", "stored");
  await screen.rerender(<Rows ids={["old"]} />);
  await shows("pending-1 old");
  await screen.rerender(<Rows ids={["stored", "old"]} />);
  await shows("stored old");
  requests.add([{ _id: "pending-3", loan: "a" }]);
  await shows("pending-3 stored old");
  requests.remove(["pending-3"]);
  await shows("stored old");
});

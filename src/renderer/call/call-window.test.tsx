import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { desktop } from "@/lib/desktop";
import { liveCall } from "@/app/calls/testing";
import { CallWindow } from "./call-window";

test("a member who has answered takes a note: its keys don't hang up", async () => {
  const asked: unknown[] = [];
  let hear: (packet: unknown) => void = () => undefined;
  vi.spyOn(desktop, "onVoiceMessage").mockImplementation((listener) => {
    hear = listener;
    return () => undefined;
  });
  vi.spyOn(desktop, "voiceSend").mockImplementation((packet) => {
    const { body, ...question } = packet as { body: { type: string } };
    asked.push(body.type);
    hear({ ...question, kind: "response", body: { status: "success" } });
  });
  const ringing = liveCall({ id: "1", direction: "inbound", status: "ringing", from: "+15035550152" });
  const { rerender } = await render(<CallWindow state={{ call: ringing, startedAt: null }} />);
  await userEvent.click(page.getByRole("button", { name: "Answer" }));
  await rerender(<CallWindow state={{ call: { ...ringing, status: "open" }, startedAt: 0 }} />);
  const hangUp = page.getByRole("button", { name: "Hang Up" });
  await expect.element(hangUp).toBeEnabled();
  await userEvent.keyboard("{Enter} ");
  expect(asked).toEqual(["accept"]);
  await userEvent.click(hangUp);
  expect(asked).toEqual(["accept", "hangup"]);
});

test("a call that couldn't be answered without a microphone says why it still rings", async () => {
  const ringing = liveCall({ id: "1", direction: "inbound", status: "ringing", from: "+15035550152" });
  const { rerender } = await render(<CallWindow state={{ call: ringing, startedAt: null }} />);
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
  await rerender(<CallWindow state={{ call: { ...ringing, status: "connecting" }, startedAt: null }} />);
  await rerender(<CallWindow state={{ call: ringing, startedAt: null }} />);
  await expect.element(page.getByRole("alert")).toHaveTextContent("Connect a microphone, then answer again.");
});

import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { EdgeGlow } from "./edge-glow";

test("the ring moves with each new state, also after it has come to rest", async () => {
  const { rerender, getByRole } = await render(<EdgeGlow state="speaking" label="Voice" />);
  const level = () => Number(getByRole("img").element().style.getPropertyValue("--orb-level"));
  await expect.poll(level).toBeGreaterThan(0.2);
  await rerender(<EdgeGlow state="idle" label="Voice" />);
  await expect.poll(level).toBe(0);
  await new Promise((rested) => setTimeout(rested, 700));
  await rerender(<EdgeGlow state="thinking" label="Voice" />);
  await expect.poll(level).toBeGreaterThan(0.2);
});

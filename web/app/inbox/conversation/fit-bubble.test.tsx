import { expect, test } from "vitest";
import { fitBubble } from "./fit-bubble";

test("all bubbles of an entry keep to their words while the window changes, also without the one that was first", async () => {
  const entry = document.createElement("div");
  entry.dataset.slot = "message-scroller-item";
  entry.style.cssText = "width: 600px; font: 16px monospace";
  const add = () => {
    const part = (slot: string) => {
      const element = document.createElement("div");
      element.dataset.slot = slot;
      return element;
    };
    const [group, bubble, box] = [part("bubble-group"), part("bubble"), part("bubble-content")];
    bubble.style.cssText = "max-width: 50%; width: fit-content";
    box.textContent = "seven words that stand on some lines";
    entry.append(group);
    group.append(bubble);
    bubble.append(box);
    const stop = fitBubble(box, box.textContent);
    const remove = () => {
      stop();
      group.remove();
    };
    return { box, remove };
  };
  document.body.append(entry);
  const [first, second] = [add(), add()];
  const widths = () => [second, third].map(({ box }) => Number.parseFloat(box.style.width));
  await expect.poll(() => second.box.style.width).not.toBe("");
  const third = add();
  await expect.poll(() => third.box.style.width).not.toBe("");
  const [wide] = widths();
  first.remove();
  entry.style.width = "300px";
  await expect.poll(() => widths().every((width) => width <= 150)).toBe(true);
  entry.style.width = "600px";
  await expect.poll(widths).toEqual([wide, wide]);
  entry.remove();
});

import { withBuiltPage } from "./lib/built-page";
import { type Figure } from "./lib/figures";
import { keyCost } from "./lib/windows";

/** Typing in the middle of 10,000 characters with 50 tokens. */
export async function run(): Promise<Figure[]> {
  const cost = await withBuiltPage("composer", async (page) => {
    const field = page.getByRole("textbox", { name: "Message" });
    await field.evaluate((element) => getSelection()?.collapse(element.childNodes[50]!, 100));
    return keyCost(page);
  });
  return [
    { name: "a key in 10,000 characters with 50 tokens", value: `${cost.toFixed(1)} ms`, goal: "4 ms", ok: cost <= 4 },
  ];
}

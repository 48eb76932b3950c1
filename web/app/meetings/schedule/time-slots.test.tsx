import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { TimeSlots } from "./time-slots";
import { getDaysForRender } from "./week";

test("a time says what it is taken by, until the event is over", async () => {
  const event = { id: "a", accepted: true, label: "Pipeline Review" };
  const at = (minute: number) => new Date(2027, 0, 5, 10, minute);
  const { days } = getDaysForRender({ selectedDate: at(0), events: [{ ...event, start: at(0), end: at(30) }] });
  await render(<TimeSlots days={days} onPick={() => {}} />);
  const time = (name: string) => page.getByRole("button", { name: `Tuesday, January 5, ${name}`, exact: true });
  await expect.element(time("10:15 am")).toHaveAccessibleDescription("Pipeline Review");
  await expect.element(time("10:30 am")).not.toHaveAccessibleDescription();
});

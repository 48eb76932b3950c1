import { BreadcrumbItem, BreadcrumbList, BreadcrumbSeparator } from "@velto/ui/components/breadcrumb";
import { Fragment } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { TopBar, TopBarItem } from "./top-bar";

const trail = (crumbs: string[]) => (
  <TopBar>
    <BreadcrumbList>
      {crumbs.map((crumb, index) => (
        <Fragment key={crumb}>
          {index > 0 && <BreadcrumbSeparator />}
          <BreadcrumbItem>{crumb}</BreadcrumbItem>
        </Fragment>
      ))}
    </BreadcrumbList>
    <TopBarItem>Star</TopBarItem>
  </TopBar>
);

const animate = vi.spyOn(Element.prototype, "animate");

/** What has moved since the last look: its text (nothing for a separator), whether it fades in, and its delay. */
function motion() {
  const moves = animate.mock.calls.map(([keyframes, options], index) => [
    (animate.mock.contexts[index] as Element).textContent,
    "opacity" in keyframes! ? "appears" : "glides",
    (options as KeyframeEffectOptions).delay ?? 0,
  ]);
  animate.mockClear();
  return moves;
}

test("new crumbs appear one after another while the rest of the bar makes room", async () => {
  const screen = await render(trail(["Loans"]));
  await document.fonts.ready;
  await screen.rerender(trail(["Loans", "LAK-030", "Assets"]));
  expect(motion()).toEqual([
    ["", "appears", 0],
    ["LAK-030", "appears", 0],
    ["", "appears", 40],
    ["Assets", "appears", 40],
    ["Star", "glides", 0],
  ]);
  await screen.rerender(trail(["Loans", "LAK-030"]));
  expect(motion()).toEqual([["Star", "glides", 0]]);
  await screen.rerender(trail(["Loans", "LAK-031 of Lakeside"]));
  expect(motion()).toEqual([]);
});

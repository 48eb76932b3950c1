import type { Session } from "./connection";
import type { Helper } from "./helper";
import type { Targets } from "./targets";

interface Surroundings {
  browser: Session;
  targets: Targets;
  helper: Helper;
  /** The address of a blank document of this program, on which windows open. */
  blank: (path: string) => string;
}

/**
 * A plain window on the web, where the computer has no browser of its own. It gets no bridge. When a link of the
 * program's scheme is opened in it, the window closes and the link goes to `follow`, as the system would pass it on.
 */
export async function openWebWindow(
  { browser, targets, helper, blank }: Surroundings,
  url: string,
  scheme: string,
  follow: (link: string) => void,
): Promise<void> {
  const { session, id } = await targets.window((path) =>
    helper.openWindow(blank(path), { width: 1000, height: 760 }, true),
  );
  session.on("Page.frameRequestedNavigation", ({ url: next }) => {
    if (!next.startsWith(`${scheme}:`)) return;
    follow(next);
    void browser.send("Target.closeTarget", { targetId: id }).catch(() => {});
  });
  await session.send("Page.enable");
  await session.send("Runtime.runIfWaitingForDebugger");
  await session.send("Page.navigate", { url });
}

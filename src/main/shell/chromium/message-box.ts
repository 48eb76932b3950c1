import type { MessageBox } from "../port";
import type { Session } from "./connection";
import type { Helper } from "./helper";
import { MESSAGE_BOX_PATH } from "./message-box-page";
import type { Targets } from "./targets";
import { popup } from "./window";

const WIDTH = 440;

/** Closing the window means the same as cancelling. */
export async function askInWindow(
  browser: Session,
  targets: Targets,
  helper: Helper,
  address: (path: string) => string,
  box: MessageBox,
): Promise<number> {
  const size = { width: WIDTH, height: 200 };
  const target = await targets.window((path) => helper.openWindow(address(path), size, true), MESSAGE_BOX_PATH);
  const { session, closed } = target;
  const place = await popup(browser, target);
  await session.send("Page.enable");
  const loaded = new Promise<void>((resolve) => session.once("Page.loadEventFired", () => resolve()));
  await session.send("Runtime.runIfWaitingForDebugger");
  const evaluate = (expression: string) =>
    session.send("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true });
  const fit = async () => {
    const { result } = await evaluate("document.documentElement.offsetHeight");
    await place.resize(WIDTH, result.value as number).catch(() => {});
  };
  const cancelled = closed.then(() => box.cancelId ?? 0);
  const answer = loaded
    .then(() => Promise.all([evaluate(`ask(${JSON.stringify(box)})`), fit()]))
    .then(
      ([{ result }]) => result.value as number,
      () => cancelled,
    );
  const index = await Promise.race([answer, cancelled]);
  place.close().catch(() => {});
  return index;
}

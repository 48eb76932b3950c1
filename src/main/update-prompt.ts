import { Effect } from "effect";
import { native } from "./scope";
import type { Shell } from "./shell/port";

/** True when the member wants to restart now. */
export const updatePrompt = (shell: Pick<Shell, "messageBox">) => (version: string) =>
  Effect.map(
    native(() =>
      shell.messageBox({
        type: "info",
        title: "Velto Update",
        message: `Velto ${version} is ready to install`,
        detail: "Restart Velto to use the update. If you choose Later, it will install when you quit.",
        buttons: ["Restart Now", "Later"],
        defaultId: 0,
        cancelId: 1,
      }),
    ),
    (button) => button === 0,
  );

import { Cause, Effect, Exit, FiberSet, type Scope } from "effect";
import type { Invoke, OneWay, Role } from "./channels";
import { DesktopInputError, describeError } from "./errors";
import { type Log, untilItWorks } from "./log";
import { listen } from "./scope";
import type { Message, Shell } from "./shell/port";

export const WRONG_WINDOW = "This window can't use that Velto feature.";

interface BridgeOptions {
  shell: Pick<Shell, "handle" | "listen">;
  log: Log;
  roleOf: (message: Message) => Role | null;
  stopping: () => boolean;
}

/** The sender of a message, once its role was checked. */
export interface Sender {
  role: Role;
  page: Message["page"];
}

type Attached = Effect.Effect<unknown, never, Scope.Scope>;

export interface Bridge {
  /** What the page sent is unknown until the operation has checked it. */
  handle: <Answer>(
    channel: Invoke<Answer>,
    operation: (input: unknown, sender: Sender) => Effect.Effect<Answer, unknown>,
  ) => Attached;
  listen: (channel: OneWay, listener: (payload: unknown, sender: Sender) => void) => Attached;
}

/** The only way from a page into the main process: no operation runs before its sender's role is known and allowed. */
export const makeBridge = ({
  shell,
  log,
  roleOf,
  stopping,
}: BridgeOptions): Effect.Effect<Bridge, never, Scope.Scope> =>
  Effect.map(FiberSet.makeRuntimePromise<never, Exit.Exit<unknown, unknown>, never>(), (run) => {
    const sender = ({ roles }: { roles: readonly Role[] }, message: Message): Sender | undefined => {
      const role = roleOf(message);
      return role !== null && roles.includes(role) ? { role, page: message.page } : undefined;
    };
    return {
      handle: (channel, operation) => {
        const { failed, worked } = untilItWorks(log);
        return listen(() =>
          shell.handle(channel.name, async (message, input) => {
            const from = stopping() ? undefined : sender(channel, message);
            if (!from) throw new Error(WRONG_WINDOW);
            const exit = await run(Effect.exit(Effect.suspend(() => operation(input, from))));
            if (Exit.isSuccess(exit)) {
              worked();
              return exit.value;
            }
            const error = Cause.squash(exit.cause);
            if (!(error instanceof DesktopInputError)) failed(`IPC ${channel.name} failed`, error);
            throw new Error(describeError(error));
          }),
        );
      },
      listen: (channel, listener) =>
        listen(() =>
          shell.listen(channel.name, (message, payload) => {
            const from = sender(channel, message);
            if (from) listener(payload, from);
          }),
        ),
    };
  });

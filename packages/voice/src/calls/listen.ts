import { Effect, Queue, type Scope } from "effect";
import { listenTo, type PhoneCall } from "../devices/surface";
import type { CallStatus } from "../state/snapshot";

/** Events name their call, because an incoming call is answered on a second call object. */
export type CallEvent = { readonly call: PhoneCall } & (
  | { readonly type: "status"; readonly status: CallStatus }
  | { readonly type: "mute"; readonly muted: boolean }
  | { readonly type: "end" }
  | { readonly type: "error"; readonly cause: unknown }
);

/** Queues the events of a call until the scope closes or the returned function is called. */
export const listen: (
  call: PhoneCall,
  queue: Queue.Enqueue<CallEvent>,
) => Effect.Effect<() => void, never, Scope.Scope> = Effect.fn("Calls.listen")((call, queue) =>
  Effect.acquireRelease(
    Effect.sync(() => {
      const status = (next: CallStatus) => () => Queue.offerUnsafe(queue, { call, type: "status", status: next });
      const end = () => Queue.offerUnsafe(queue, { call, type: "end" });
      return listenTo(call, {
        accept: status("open"),
        reconnected: status("open"),
        ringing: status("ringing"),
        reconnecting: status("reconnecting"),
        mute: (muted) => Queue.offerUnsafe(queue, { call, type: "mute", muted }),
        cancel: end,
        reject: end,
        disconnect: end,
        error: (cause) => Queue.offerUnsafe(queue, { call, type: "error", cause }),
      });
    }),
    (off) => Effect.sync(off),
  ),
);

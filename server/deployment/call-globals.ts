import { currentFrame, type Frame } from "./frame";

type Inside = (frame: Frame, outside: unknown) => unknown;

/** Gives a global name another meaning within functions. All other code in the process keeps the usual one. */
export function defineInside(name: string, inside: Inside): void {
  const { enumerable = false } = Object.getOwnPropertyDescriptor(globalThis, name) ?? {};
  let outside = (globalThis as Record<string, unknown>)[name];
  /** Values that a running function has assigned to the name for itself. */
  const own = new WeakMap<Frame, { value: unknown }>();
  Object.defineProperty(globalThis, name, {
    configurable: true,
    enumerable,
    get() {
      const frame = currentFrame.getStore();
      if (!frame) return outside;
      const given = own.get(frame);
      return given ? given.value : inside(frame, outside);
    },
    set(value: unknown) {
      const frame = currentFrame.getStore();
      if (frame?.isRunning) own.set(frame, { value });
      else outside = value;
    },
  });
}

const inTransactions =
  (inside: Inside): Inside =>
  (frame, outside) =>
    frame.isRunning && frame.kind !== "action" ? inside(frame, outside) : outside;

/** Queries and mutations find what they find on a hosted deployment, where they may run again and must do the same. */
export function restrictTransactions(): void {
  for (const name of ["setTimeout", "setInterval", "fetch"]) {
    const refuse = () => {
      throw new Error(`Queries and mutations can't use ${name}(). An action can.`);
    };
    defineInside(
      name,
      inTransactions(() => refuse),
    );
  }
  for (const name of ["setImmediate", "Buffer"]) {
    defineInside(
      name,
      inTransactions(() => undefined),
    );
  }
  const standing = new WeakMap<DateConstructor, DateConstructor>();
  defineInside(
    "Date",
    inTransactions((_frame, outside) => {
      const running = outside as DateConstructor;
      if (!standing.has(running)) standing.set(running, stopClock(running));
      return standing.get(running);
    }),
  );
}

/** Dates as ever, but "now" is when the call began. */
function stopClock(running: DateConstructor): DateConstructor {
  const now = () => currentFrame.getStore()?.execution.startedAt ?? running.now();
  return new Proxy(running, {
    apply: () => new running(now()).toString(),
    construct: (target, given) => Reflect.construct(target, given.length > 0 ? given : [now()]) as Date,
    get: (target, name) => (name === "now" ? now : (Reflect.get(target, name) as unknown)),
  });
}

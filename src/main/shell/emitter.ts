import type { Off } from "./port";

/** Typed listeners for one object; removing twice is harmless, and a listener may remove itself while it runs. */
export class Emitter<Events extends { [K in keyof Events]: unknown[] }> {
  // A map, because a plain object would also have names such as "constructor".
  #listeners = new Map<keyof Events, Set<(...values: unknown[]) => void>>();

  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): Off {
    // Each registration gets a wrapper of its own, so that one function can be registered twice.
    const entry = (...values: unknown[]): void => listener(...(values as Events[K]));
    const set = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, set.add(entry));
    return () => void set.delete(entry);
  }

  emit<K extends keyof Events>(event: K, ...values: Events[K]): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(...values);
  }

  has(event: keyof Events): boolean {
    return (this.#listeners.get(event)?.size ?? 0) > 0;
  }
}

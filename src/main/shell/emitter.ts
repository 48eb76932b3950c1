import type { Off } from "./port";

/** Typed listeners for one object; removing twice is harmless, and a listener may remove itself while it runs. */
export class Emitter<Events extends { [K in keyof Events]: unknown[] }> {
  // No plain object: it would answer to names such as "constructor" as well.
  #listeners = new Map<keyof Events, Set<(...values: unknown[]) => void>>();

  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): Off {
    // A wrapper of its own keeps two registrations of one function apart.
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

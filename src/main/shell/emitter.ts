import type { Off } from "./port";

/** Typed listeners for one object; removing twice is harmless, and a listener may remove itself while it runs. */
export class Emitter<Events extends { [K in keyof Events]: unknown[] }> {
  #listeners: { [K in keyof Events]?: Set<(...values: Events[K]) => void> } = {};

  on<K extends keyof Events>(event: K, listener: (...values: Events[K]) => void): Off {
    // A wrapper of its own keeps two registrations of one function apart.
    const entry = (...values: Events[K]): void => listener(...values);
    const set = (this.#listeners[event] ??= new Set());
    set.add(entry);
    return () => void set.delete(entry);
  }

  emit<K extends keyof Events>(event: K, ...values: Events[K]): void {
    for (const listener of [...(this.#listeners[event] ?? [])]) listener(...values);
  }

  has(event: keyof Events): boolean {
    return (this.#listeners[event]?.size ?? 0) > 0;
  }
}

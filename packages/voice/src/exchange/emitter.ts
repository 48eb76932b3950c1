type Listener = (...values: never[]) => void;

/** Calls the listeners of an event by its name. */
export class EventSource<Events extends { readonly [name: string]: Listener }> {
  private readonly listeners = new Map<string, Set<Listener>>();

  on<Name extends keyof Events & string>(name: Name, listener: Events[Name]): void {
    this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener));
  }

  off<Name extends keyof Events & string>(name: Name, listener: Events[Name]): void {
    this.listeners.get(name)?.delete(listener);
  }

  emit<Name extends keyof Events & string>(name: Name, ...values: Parameters<Events[Name]>): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(...values);
  }
}

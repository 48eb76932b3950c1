type Listener = (...values: never[]) => void;

/** Tells its listeners by the name of what happened. */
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

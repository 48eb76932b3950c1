const isDevelopment = (import.meta as { env?: { DEV?: boolean } }).env?.DEV === true;

/** Keeps an event from all controls. Whoever wonders in development why one does nothing finds the reason in the console. */
export function stopEvent(event: Event, reason: string): void {
  event.preventDefault();
  event.stopPropagation();
  if (isDevelopment) console.debug(`Held back: ${event.type} (${reason})`, event.target);
}

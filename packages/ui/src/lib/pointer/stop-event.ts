const isDevelopment = (import.meta as { env?: { DEV?: boolean } }).env?.DEV === true;

/**
 * Keeps an event from all controls. Logs the reason in development, so that a control that ignores a click can be
 * explained.
 */
export function stopEvent(event: Event, reason: string): void {
  event.preventDefault();
  event.stopPropagation();
  if (isDevelopment) console.debug(`Held back: ${event.type} (${reason})`, event.target);
}

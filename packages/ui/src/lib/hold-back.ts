/** What is kept from every control of the window, and why. Nothing else may swallow keys and clicks that aren't its own. */
const REASONS = {
  secondClick: "the second of two quick clicks was meant for what the first one hit",
  pressAfterLoss:
    "the focus came here by itself a moment ago: a key that was held or pressed twice was meant for what has gone",
  pressOfLostWord:
    "letters in quick succession are a word that has lost its field, and its blank or Enter presses nothing",
  letterOfLostWord: "letters in quick succession are a word that has lost its field, and no keys of the page",
} as const;
type Reason = keyof typeof REASONS;

const isDevelopment = (import.meta as { env?: { DEV?: boolean } }).env?.DEV === true;

/** Whoever wonders in development why a control does nothing finds it in the console. */
export function tellHeldBack({ type, target }: Event, reason: Reason): void {
  if (isDevelopment) console.debug(`Held back: ${type} (${REASONS[reason]})`, target);
}

/** Keeps an event from all controls. */
export function holdBack(event: Event, reason: Reason): void {
  event.preventDefault();
  event.stopPropagation();
  tellHeldBack(event, reason);
}

const KEY = "left-workspace";
/** Between the two windows lies a moment; whoever has closed the program since had another reason. */
const MOMENT_MS = 15_000;

let isExpected = false;

/** The member signs out: the sign-in page needs no explanation. */
export function expectSignIn(): void {
  isExpected = true;
}

/** The workspace goes with its session, in the middle of a word. The sign-in page says why it stands there. */
export function noteLeaving(): void {
  if (!isExpected) localStorage.setItem(KEY, String(Date.now()));
}

/** Whether a session has just ended that its member didn't end; told once. */
export function takeEndedSession(): boolean {
  const left = Number(localStorage.getItem(KEY) ?? 0);
  localStorage.removeItem(KEY);
  return Date.now() - left < MOMENT_MS;
}

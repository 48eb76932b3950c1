// What a device and the exchange tell each other, over one socket. Sound travels beside it, one connection a call.

/** A call as a device names it. */
type Leg = { readonly leg: string };

export type DeviceMessage =
  /** Always first. After a broken line it names the calls that the device still holds. */
  | { readonly type: "hello"; readonly token: string; readonly legs: readonly string[] }
  /** A fresh one, before the old one runs out. */
  | { readonly type: "token"; readonly token: string }
  /** Calls may ring here from now on. */
  | { readonly type: "register" }
  | (Leg & { readonly type: "connect"; readonly offer: string; readonly to: string; readonly voiceCallId: string })
  /** Takes a call that rings, here or on another device. */
  | (Leg & { readonly type: "join"; readonly offer: string; readonly connectToken: string })
  /** A call with oneself, which tells how good the connection is. */
  | (Leg & { readonly type: "echo"; readonly offer: string })
  | { readonly type: "reject"; readonly connectToken: string }
  | (Leg & { readonly type: "hangUp" })
  | (Leg & { readonly type: "digits"; readonly digits: string })
  | (Leg & { readonly type: "mute"; readonly muted: boolean });

export interface ExchangeError {
  readonly code: number;
  readonly message: string;
}

export type ExchangeMessage =
  /** Names the calls that went on while the line was broken. */
  | { readonly type: "welcome"; readonly legs: readonly string[] }
  | { readonly type: "registered" }
  | { readonly type: "error"; readonly error: ExchangeError }
  | {
      readonly type: "incoming";
      readonly connectToken: string;
      readonly from: string;
      readonly to: string;
      readonly voiceCallId: string;
    }
  /** Answered elsewhere, or nobody calls any more. */
  | { readonly type: "cancelled"; readonly connectToken: string }
  | (Leg & { readonly type: "answer"; readonly answer: string })
  | (Leg & { readonly type: "ringing" })
  | (Leg & { readonly type: "accepted" })
  | (Leg & { readonly type: "ended"; readonly error?: ExchangeError });

/** How long a call waits for a device whose line broke. */
export const RECONNECT_MS = 10_000;

/** Codes as the provider's client gives them, so that screens say the same of both. */
export const EXCHANGE_CODES = {
  expired: 20104,
  invalid: 20101,
  lost: 31005,
  noMicrophone: 31402,
  refused: 31002,
} as const;

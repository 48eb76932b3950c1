// What a device and the exchange tell each other, over one socket. Sound travels beside it, one connection a call.

/** A call as a device names it. */
type Leg = { readonly leg: string };

export type DeviceMessage =
  /** Always the first message. After an interruption it names the calls that the device still holds. */
  | { readonly type: "hello"; readonly token: string; readonly legs: readonly string[] }
  /** A fresh token, sent before the old one expires. */
  | { readonly type: "token"; readonly token: string }
  /** Calls may ring here from now on. */
  | { readonly type: "register" }
  | (Leg & { readonly type: "connect"; readonly offer: string; readonly to: string; readonly voiceCallId: string })
  /** Takes a call that rings, here or on another device. */
  | (Leg & { readonly type: "join"; readonly offer: string; readonly connectToken: string })
  /** A call to oneself, which measures the connection's quality. */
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
  /** Names the calls that survived the interruption of the line. */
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
  /** The call was answered elsewhere, or the caller has hung up. */
  | { readonly type: "cancelled"; readonly connectToken: string }
  | (Leg & { readonly type: "answer"; readonly answer: string })
  | (Leg & { readonly type: "ringing" })
  | (Leg & { readonly type: "accepted" })
  | (Leg & { readonly type: "ended"; readonly error?: ExchangeError });

/** How long a call is kept for a device whose line was interrupted. */
export const RECONNECT_MS = 10_000;

/** The same codes as the provider's client, so that screens show the same texts for both. */
export const EXCHANGE_CODES = {
  expired: 20104,
  invalid: 20101,
  lost: 31005,
  noMicrophone: 31402,
  refused: 31002,
} as const;

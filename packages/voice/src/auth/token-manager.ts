/*
 * Gets voice access tokens by POST from the page's own web service and keeps the latest one in
 * memory for reuse. Access requests run one at a time under a single permit, so unforced callers
 * that arrive together can share the token the first one stored. Preflight tokens use neither the
 * permit nor the cache. On both paths a timeout, a bad status or an unexpected body reaches the
 * caller as a TokenError.
 */
import { Clock, Context, Effect, Layer, Schema, Semaphore } from "effect";
import { TokenError } from "../state/errors";

/** A token that ends sooner could run out while a call is being set up. */
export const EXPIRY_MARGIN_MS = 300_000;
const PATIENCE = "15 seconds";
const ATTEMPTS = 2;

const Token = Schema.Struct({ token: Schema.NonEmptyString, expiresAt: Schema.Finite });
const PreflightToken = Schema.Struct({ token: Schema.NonEmptyString });

export interface VoiceAccessToken {
  readonly token: string;
  readonly expiresAt?: number | undefined;
}

export class TokenManager extends Context.Service<
  TokenManager,
  {
    readonly getToken: (options?: {
      readonly forceRefresh?: boolean | undefined;
    }) => Effect.Effect<VoiceAccessToken, TokenError>;
    readonly getPreflightToken: () => Effect.Effect<VoiceAccessToken, TokenError>;
  }
>()("@velto/voice/auth/TokenManager") {
  /** Asks the web service that served this page. Hosts whose pages hold no session provide their own layer. */
  static readonly layer = Layer.sync(TokenManager, () => {
    const lock = Semaphore.makeUnsafe(1);
    let cached: typeof Token.Type | undefined;
    // The comparison is strict: with now at 1,000,000 a token ending at 1,300,000 is refused and
    // one ending at 1,300,001 is accepted.
    const isUsable = (token: typeof Token.Type) =>
      Effect.map(Clock.currentTimeMillis, (now) => token.expiresAt > now + EXPIRY_MARGIN_MS);

    const fetchToken = Effect.fnUntraced(function* (forceRefresh: boolean) {
      if (!forceRefresh && cached && (yield* isUsable(cached))) return cached;
      // Cleared before the request, so that a failed refresh leaves no old token for the next
      // caller.
      cached = undefined;
      let force = forceRefresh;
      for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
        const token = yield* post(force ? "?refresh=true" : "", Token);
        if (yield* isUsable(token)) return (cached = token);
        // The service answered with a token too close to its end, so the second and last attempt
        // demands a refresh.
        force = true;
      }
      return yield* new TokenError({ message: "Voice authorization expired. Try connecting again." });
    });

    return {
      getToken: Effect.fn("TokenManager.getToken")(({ forceRefresh = false } = {}) =>
        fetchToken(forceRefresh).pipe(
          (work) => lock.withPermit(work),
          Effect.timeout(PATIENCE),
          Effect.mapError((cause) =>
            cause instanceof TokenError ? cause : new TokenError({ message: "Unable to authorize voice.", cause }),
          ),
        ),
      ),
      getPreflightToken: Effect.fn("TokenManager.getPreflightToken")(() =>
        post("?preflight=true", PreflightToken).pipe(
          Effect.timeout(PATIENCE),
          Effect.mapError((cause) => new TokenError({ message: "Unable to authorize Rididarazo.", cause })),
        ),
      ),
    };
  });
}

const post = <A>(query: string, schema: Schema.Codec<A, unknown>) =>
  Effect.tryPromise(async (signal) => {
    const response = await fetch(`/api/voice/token${query}`, { method: "POST", signal });
    if (!response.ok) throw new Error(`The web service answered ${response.status}.`);
    return Schema.decodeUnknownSync(schema)(await response.json());
  });

import { Effect } from "effect";
import { expect, test } from "vitest";
import { pass, play, settle } from "../testing/scene";

const EXPIRED = { code: 20104 };

test("an expired token is renewed in mid-call without a drop, once between two warnings", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      yield* voice.placeCall({ to: "+16145550123", voiceCallId: "x" });
      yield* settle;
      const device = phone.device("call:x");
      const first = device.token;
      phone.tokens.length = 0;
      device.emit("error", EXPIRED);
      yield* settle;
      expect([phone.tokens, device.token === first, issue(), now().calls.x!.status]).toEqual([
        [true],
        false,
        undefined,
        "open",
      ]);
      device.emit("error", EXPIRED);
      yield* settle;
      expect([phone.tokens, issue()]).toEqual([[true], "The voice device reported an error."]);
      device.emit("tokenWillExpire");
      device.emit("tokenWillExpire");
      yield* settle;
      device.emit("error", EXPIRED);
      yield* settle;
      expect(phone.tokens.at(-1)).toBe(true);
      expect(now().calls.x!.status).toBe("open");
    }),
  ));

test("the receiver takes one fresh token for a refused one, then gives up; recovering starts anew", () =>
  play(
    ({ voice, phone, now }) =>
      Effect.gen(function* () {
        expect([phone.tokens, now().receiver]).toEqual([[false, true], "error"]);
        const issue = now().receiverIssue;
        expect(now().latestIssue).toBe(issue);
        phone.prepare = () => undefined;
        yield* voice.recoverReceiver();
        yield* settle;
        expect(now()).toMatchObject({ receiver: "ready", receiverIssue: null, latestIssue: null });
        expect(now().devices.receiver).toMatchObject({ state: "registered", kind: "receiver" });
        expect(phone.devices.map(({ isDestroyed }) => isDestroyed)).toEqual([true, true, false]);
        phone.device("receiver").emit("unregistered");
        yield* settle;
        expect([now().receiver, now().devices]).toEqual(["error", {}]);
      }),
    (phone) => {
      phone.prepare = (device) => {
        device.onRegister = async () => device.emit("error", EXPIRED);
      };
    },
  ));

test("a registration that never ends fails after 30 seconds", () =>
  play(
    ({ now, issue }) =>
      Effect.gen(function* () {
        expect(now().receiver).toBe("starting");
        yield* pass("30 seconds");
        expect([now().receiver, issue()]).toEqual(["error", "Voice registration took too long."]);
      }),
    (phone) => {
      phone.prepare = (device) => {
        device.onRegister = () => new Promise(() => undefined);
      };
    },
  ));

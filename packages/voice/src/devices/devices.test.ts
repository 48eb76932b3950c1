/*
 * Tests how devices renew their tokens and how the receiver recovers when registration fails. Each
 * test plays a scene with a simulated phone: an optional setup function changes the phone
 * beforehand, and the body then moves time on, emits device events and compares the snapshot. The
 * phone keeps a list of token requests, in which true stands for a forced refresh, and a list of
 * the devices made, so both can be counted.
 */
import { NO_TELEPHONE } from "@velto/definitions/phone-numbers";
import { Effect } from "effect";
import { expect, test } from "vitest";
import { TokenError } from "../state/errors";
import { pass, play, settle } from "../testing/scene";

const EXPIRED = { code: 20104 };

test("an expired token is renewed in mid-call without a drop, once between two warnings", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      yield* voice.placeCall({ to: "+16145550123", voiceCallId: "x" });
      yield* settle;
      const device = phone.device("call:x");
      const first = device.token;
      // Emptied so that the list holds just the renewals that follow.
      phone.tokens.length = 0;
      device.emit("error", EXPIRED);
      yield* settle;
      expect([phone.tokens, device.token === first, issue(), now().calls.x!.status]).toEqual([
        [true],
        false,
        undefined,
        "open",
      ]);
      // No warning came since the first expiry, so this one is reported and requests no further
      // token: the list still holds a single entry.
      device.emit("error", EXPIRED);
      yield* settle;
      expect([phone.tokens, issue()]).toEqual([[true], "The voice device reported an error."]);
      // A warning allows one more expiry to be absorbed. After it the next expired error forces a
      // refresh again, which is why the last entry is true.
      device.emit("tokenWillExpire");
      device.emit("tokenWillExpire");
      yield* settle;
      device.emit("error", EXPIRED);
      yield* settle;
      expect(phone.tokens.at(-1)).toBe(true);
      expect(now().calls.x!.status).toBe("open");
    }),
  ));

test("the receiver registers again by itself, with growing pauses, and tells its trouble once", () =>
  play(
    ({ voice, phone, now, issue }) =>
      Effect.gen(function* () {
        const refused = "Unable to receive calls.";
        // The first try and an immediate second one have already failed when the scene begins.
        expect([phone.devices.length, now().receiver, issue()]).toEqual([2, "error", refused]);
        yield* voice.clearIssue();
        for (const [pause, tries] of [
          [1000, 3],
          [2000, 4],
          [3000, 5],
        ] as const) {
          // One millisecond short of the pause no device is added; the last millisecond brings the
          // next try. So the third device comes after 1000 ms, the fourth after another 2000 and
          // the fifth after another 3000.
          yield* pass(`${pause - 1} millis`);
          expect(phone.devices).toHaveLength(tries - 1);
          yield* pass("1 millis");
          // The issue was cleared above and stays undefined, which shows that later failures of
          // the same outage aren't reported again.
          expect([phone.devices.length, now().receiver, issue()]).toEqual([tries, "error", undefined]);
        }
        // An hour without a network.
        for (let turn = 0; turn < 450; turn += 1) yield* pass("8 seconds");
        // 450 turns of 8 seconds make 3600 seconds. The count is taken before registration is
        // allowed to succeed.
        const tries = phone.devices.length;
        phone.prepare = () => undefined;
        yield* pass("8 seconds");
        expect(now()).toMatchObject({ receiver: "ready", receiverIssue: null, latestIssue: null });
        // Each failed device was destroyed, and only the one that registered is left.
        expect(phone.devices.map(({ isDestroyed }) => isDestroyed)).toEqual([...Array(tries).fill(true), false]);

        // An interruption that the next try mends isn't reported.
        yield* pass("11 seconds");
        phone.device("receiver").emit("unregistered");
        yield* settle;
        // The successful try made device tries + 1, and its replacement makes tries + 2.
        expect([phone.devices.length, now().receiver, issue()]).toEqual([tries + 2, "ready", undefined]);
        // A service that drops each device at once is asked again only after a pause.
        phone.device("receiver").emit("unregistered");
        yield* settle;
        expect([phone.devices.length, now().receiver]).toEqual([tries + 2, "error"]);
        // Asking by hand doesn't wait for the pause: no time passes before the receiver is ready.
        yield* voice.recoverReceiver();
        yield* settle;
        expect(now()).toMatchObject({ receiver: "ready", receiverIssue: null, latestIssue: null });
      }),
    (phone) => {
      phone.prepare = (device) => {
        device.onRegister = () => Promise.reject(new Error("No network."));
      };
    },
  ));

test("a company without a telephone service is asked for one at leisure", () =>
  play(
    ({ phone }) =>
      Effect.gen(function* () {
        for (let minute = 0; minute < 10; minute += 1) yield* pass("1 minute");
        // Twelve requests in ten minutes: a refusal for this reason isn't retried at the quick
        // pace of a lost network.
        expect(phone.tokens).toHaveLength(12);
      }),
    (phone) => (phone.refusal = new TokenError({ message: NO_TELEPHONE })),
  ));

test("a refused token is followed by a fresh one, at once", () =>
  play(
    ({ phone, now }) =>
      Effect.sync(() =>
        expect([phone.tokens, now().receiver, now().latestIssue]).toEqual([[false, true], "ready", null]),
      ),
    (phone) => {
      phone.prepare = (device) => {
        // The list is still empty while the first device is prepared, so just that one gets the
        // expired token error. The second registers normally with a forced token.
        if (phone.devices.length === 0) device.onRegister = async () => device.emit("error", EXPIRED);
      };
    },
  ));

test("a registration that never ends is given up after 30 seconds", () =>
  play(
    ({ phone, now, issue }) =>
      Effect.gen(function* () {
        yield* pass("30 seconds");
        // The first registration is given up and a second device is tried, so the receiver is
        // still starting. Another 30 seconds use up that try too, and then the error shows.
        expect([phone.devices.length, now().receiver]).toEqual([2, "starting"]);
        yield* pass("30 seconds");
        expect([now().receiver, issue()]).toEqual(["error", "Voice registration took too long."]);
      }),
    (phone) => {
      phone.prepare = (device) => {
        // A promise that never settles, so only the time limit can end the registration.
        device.onRegister = () => new Promise(() => undefined);
      };
    },
  ));

import { Effect } from "effect";
import { expect, test } from "vitest";
import { play, settle } from "../testing/scene";

test("a microphone that is pulled out gives way to the default one, also on a live call", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      phone.plug("headset");
      yield* settle;
      yield* voice.placeCall({ to: "+16145550123", voiceCallId: "x" });
      yield* settle;
      yield* voice.selectInputDevice("headset");
      yield* voice.selectOutputDevice("headset");
      const device = phone.device("call:x");
      expect([device.inputs, device.outputs.at(-1)]).toEqual([["default", "headset"], ["headset"]]);

      phone.plug();
      yield* settle;
      expect(now()).toMatchObject({ selectedInputDeviceId: "default", selectedOutputDeviceId: "default" });
      expect([device.inputs.at(-1), issue()]).toEqual([
        "default",
        "Your microphone was disconnected. Using the system default microphone.",
      ]);
      expect(now().calls.x!.status).toBe("open");
    }),
  ));

test("a choice that fails leaves every device as it was", () =>
  play(({ voice, phone, now }) =>
    Effect.gen(function* () {
      phone.plug("headset");
      yield* settle;
      phone.capture = () => Effect.fail(new DOMException("", "NotAllowedError"));
      const refused = yield* Effect.flip(voice.selectInputDevice("headset"));
      expect(refused).toMatchObject({ reason: "permission-denied" });
      expect(now().selectedInputDeviceId).toBe("default");
      expect(yield* Effect.flip(voice.selectInputDevice("unknown"))).toMatchObject({
        message: "The selected microphone is no longer available.",
      });
    }),
  ));

test("without permission the microphone is in error until it is enabled again", () =>
  play(
    ({ voice, phone, now, issue }) =>
      Effect.gen(function* () {
        expect([now().microphone, issue()]).toEqual(["error", "Unable to access the microphone."]);
        expect(now().microphoneIssue).toMatchObject({ error: { reason: "permission-denied" } });
        expect(now().receiver).toBe("ready");
        phone.capture = () => Effect.succeed({ getTracks: () => [] } as unknown as MediaStream);
        yield* voice.recoverMicrophone();
        expect(now()).toMatchObject({ microphone: "ready", microphoneIssue: null, latestIssue: null });
      }),
    (phone) => {
      phone.capture = () => Effect.fail(new DOMException("", "NotAllowedError"));
    },
  ));

test("the member's level is that of the active call, and silent while muted", () =>
  play(({ voice, phone }) =>
    Effect.gen(function* () {
      yield* voice.placeCall({ to: "+16145550123", voiceCallId: "x" });
      yield* settle;
      phone.device("call:x").connections[0]!.call.emit("volume", 0.4, 1.7);
      expect([voice.inputLevel.current, voice.getCallOutputLevel("x")]).toEqual([0.4, 1]);
      phone.device("call:x").connections[0]!.call.emit("volume", Number.NaN, -1);
      expect([voice.inputLevel.current, voice.getCallOutputLevel("x")]).toEqual([0, 0]);
      phone.device("call:x").connections[0]!.call.emit("volume", 0.4, 0.2);
      yield* voice.setMuted("x", true);
      expect(voice.inputLevel.current).toBe(0);
      yield* voice.hangup("x");
      expect(voice.getCallOutputLevel("x")).toBe(0);
    }),
  ));

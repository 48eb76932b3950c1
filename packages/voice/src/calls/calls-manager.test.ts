/*
 * Plays whole call stories against a fake phone: placing, switching, answering, failing and
 * hanging up. Each test acts through the voice service, lets the calls' background tasks move on
 * with `settle`, and then reads the snapshot, the latest issue and what the fake calls and devices
 * were asked to do. Work that should be refused is flipped, so its error becomes the value under
 * test.
 */
import { Effect } from "effect";
import { expect, test } from "vitest";
import { FakeCall } from "../testing/fake-phone";
import { pass, play, settle } from "../testing/scene";

const TO = "+16145550123";
const place = (voiceCallId: string) => ({ to: TO, voiceCallId });
/**
 * Reads both directions from the fake call itself, not from the snapshot, so a test sees what the
 * parties would hear.
 */
const sound = ({ isMuted, remoteTrack }: FakeCall) => ({ speaks: !isMuted, hears: remoteTrack.enabled });

test("places a call, switches to a second one and holds the first both ways", () =>
  play(({ voice, phone, now }) =>
    Effect.gen(function* () {
      yield* voice.placeCall(place("one"));
      expect(now().calls.one).toMatchObject({ status: "connecting", deviceId: "call:one", direction: "outbound" });
      yield* settle;
      // The device is named after the call's key, and each placed call connects on its own.
      const [first] = phone.device("call:one").connections;
      expect(first!.options).toEqual({ params: { To: TO, voiceCallId: "one" } });
      expect(now().activeCallId).toBe("one");
      expect(now().calls.one).toMatchObject({ status: "open", held: false });

      yield* voice.placeCall(place("two"));
      yield* settle;
      const [second] = phone.device("call:two").connections;
      expect(now().activeCallId).toBe("two");
      // Nothing held the first call by hand: making the second one active did it.
      expect(sound(first!.call)).toEqual({ speaks: false, hears: false });
      expect(sound(second!.call)).toEqual({ speaks: true, hears: true });

      yield* voice.setMuted("two", true);
      yield* voice.setActiveCall("one");
      yield* voice.setActiveCall("two");
      // The member's mute outlives a hold. While "one" was active this call was silent both ways;
      // coming back lifts the hold, so it hears again, but its muted mark still stops it from
      // speaking.
      expect(sound(second!.call)).toEqual({ speaks: false, hears: true });

      yield* voice.hangup("two");
      // Hanging up the active call doesn't resume another: "one" stays held until someone chooses
      // it.
      expect(now().activeCallId).toBeNull();
      expect(now().calls).toEqual({ one: expect.objectContaining({ held: true }) });
      expect(phone.device("call:two").isDestroyed).toBe(true);
      expect(Object.keys(now().devices)).toEqual(["receiver", "call:one"]);
    }),
  ));

const incoming = (id?: string) => new FakeCall("pending", id ? { voiceCallId: id } : {});

test("answers an incoming call on a device of its own", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      const call = incoming("in");
      const receiver = phone.device("receiver");
      receiver.emit("incoming", call);
      // The same call object announced twice counts as one. Without that check the second event
      // would be refused as a duplicate, and the refusal would ignore the call that is still
      // ringing.
      receiver.emit("incoming", call);
      yield* settle;
      expect(now().calls.in).toMatchObject({ status: "ringing", deviceId: "receiver", from: "+16145550199" });
      // A ringing call isn't active, although its held mark is false.
      expect(now().activeCallId).toBeNull();

      yield* voice.accept("in");
      yield* settle;
      const device = phone.device("call:in");
      // The new device borrows the receiver's token, and joins with a connect token instead of
      // dialling a number.
      expect(device.token).toBe(receiver.token);
      expect(device.connections[0]!.options).toEqual({ connectToken: "join" });
      // The ringing original is ignored, not rejected, because the call goes on through the other
      // device.
      expect(call.asked).toEqual(["ignore"]);
      expect(now().calls.in).toMatchObject({ status: "open", held: false, deviceId: "call:in" });
      expect(now().activeCallId).toBe("in");

      // A different call object with an id that is already live. It is refused and ignored, and
      // neither the open call nor the receiver suffers.
      const second = incoming("in");
      receiver.emit("incoming", second);
      yield* settle;
      expect([second.asked, issue()]).toEqual([["ignore"], "This call is already being handled."]);
      expect(now().receiver).toBe("ready");
    }),
  ));

test("a call that is answered without a microphone rings on until there is one", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      const call = incoming("in");
      phone.device("receiver").emit("incoming", call);
      phone.prepare = ({ audio }) => {
        // Every device made from here on fails to take a microphone, so the answer fails before
        // the call is joined.
        audio.setInputDevice = () => Promise.reject(new Error("None."));
      };
      yield* settle;
      yield* voice.accept("in");
      yield* settle;
      expect([now().calls.in, now().activeCallId]).toEqual([
        expect.objectContaining({ status: "ringing", held: false, deviceId: "receiver" }),
        null,
      ]);
      // The original was neither ignored nor rejected, which is what keeps it ringing; only the
      // device made for the failed answer is gone.
      expect([call.asked, issue(), phone.device("call:in").isDestroyed]).toEqual([
        [],
        "Unable to use the selected microphone.",
        true,
      ]);
      phone.prepare = () => undefined;
      // The same call can be accepted again, because a failed answer leaves it unanswered with a
      // fresh `answer` to complete.
      yield* voice.accept("in");
      yield* settle;
      expect([now().calls.in!.status, now().activeCallId]).toEqual(["open", "in"]);
    }),
  ));

test("an incoming call that nobody takes leaves without an issue; one without a record is refused", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      const call = incoming("gone");
      phone.device("receiver").emit("incoming", call);
      yield* settle;
      call.turn("closed", "cancel");
      yield* settle;
      // A caller who gives up is no failure, so the call disappears and no issue is shown.
      expect([now().calls, issue()]).toEqual([{}, undefined]);
      expect(yield* Effect.flip(voice.accept("gone"))).toMatchObject({ message: "This call is no longer ringing." });

      const declined = incoming("declined");
      phone.device("receiver").emit("incoming", declined);
      yield* settle;
      yield* voice.reject("declined");
      expect([declined.asked, now().calls]).toEqual([["reject"], {}]);

      // Without a voiceCallId there is no key to store the call under, so it is refused before it
      // reaches the snapshot.
      const nameless = incoming();
      phone.device("receiver").emit("incoming", nameless);
      yield* settle;
      expect([nameless.asked, issue()]).toEqual([["ignore"], "The incoming call is missing voiceCallId."]);
    }),
  ));

const start = { id: "s", to: TO, displayName: "Camila" };

test("shows a started call at once; hanging up spares its record", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      let wanted: AbortSignal | undefined;
      // `create` replaces this with the resolver of its promise, so the test decides when the
      // record is ready.
      let deliver = (_id: string) => undefined as void;
      const create = (signal: AbortSignal) => {
        wanted = signal;
        return new Promise<string>((resolve) => (deliver = resolve));
      };
      yield* voice.startCall(start, create);
      yield* settle;
      expect([now().calls.s!.status, phone.cues]).toEqual(["creating", 1]);
      deliver("record");
      yield* settle;
      // The call keeps its key "s" when the record arrives; only `voiceCallId` takes the record's
      // id.
      expect(now().calls.s).toMatchObject({ status: "open", voiceCallId: "record", displayName: "Camila" });
      yield* voice.hangup("s");

      // The key is free again after the hangup. This time the record is never delivered, so the
      // call is still being created when it is hung up, and that must abort the signal without
      // raising an issue.
      yield* voice.startCall(start, create);
      yield* settle;
      yield* voice.hangup("s");
      expect([wanted!.aborted, issue(), now().calls]).toEqual([true, undefined, {}]);
    }),
  ));

// One connection rejects at once, the other never settles and has to be ended by a time limit.
test.each<[string, (device: { answer: () => Promise<FakeCall> }) => void, string]>([
  ["refused", (device) => (device.answer = () => Promise.reject(new Error("no"))), "Unable to connect the call."],
  ["hanging", (device) => (device.answer = () => new Promise(() => undefined)), "The call took too long to connect."],
])("a %s connection ends the call with its sentence", (_name, prepare, message) =>
  play(
    ({ voice, now, issue }) =>
      Effect.gen(function* () {
        yield* voice.placeCall(place("x"));
        // Long enough for the hanging connection to be given up; the refused one has failed well
        // before.
        yield* pass("30 seconds");
        expect([issue(), now().calls]).toEqual([message, {}]);
      }),
    (phone) => (phone.prepare = prepare),
  ),
);

test("hangs up a call that connects after nobody wants it any more", () =>
  play(({ voice, phone }) =>
    Effect.gen(function* () {
      const late = new FakeCall("open");
      let connect = () => undefined as void;
      phone.prepare = (device) => {
        // Holds the connection open until `connect` is called, which happens after the hangup
        // below. A call that connects so late has no entry any more and would stay on the line if
        // nobody disconnected it.
        device.answer = () => new Promise((resolve) => (connect = () => resolve(late)));
      };
      yield* voice.placeCall(place("x"));
      yield* settle;
      yield* voice.hangup("x");
      connect();
      yield* settle;
      expect(late.asked).toContain("disconnect");
    }),
  ));

test("an error of the line ends the call, a repeated one of its device is told once", () =>
  play(({ voice, phone, now, issue }) =>
    Effect.gen(function* () {
      yield* voice.placeCall(place("x"));
      yield* settle;
      const device = phone.device("call:x");
      device.emit("error", { code: 31005 });
      yield* settle;
      const first = now().latestIssue;
      device.emit("error", { code: 31005 });
      yield* settle;
      // Compared by identity: the repeated error must not put a new issue in the snapshot, or
      // readers would announce it again.
      expect(now().latestIssue).toBe(first);
      // The two device errors left the call alive; it is the error of the call itself that ends
      // it.
      device.connections[0]!.call.turn("closed", "error", { code: 53405 });
      yield* settle;
      expect([issue(), now().calls]).toEqual(["The call ended unexpectedly.", {}]);
    }),
  ));

test("refuses what a call can't take", () =>
  play(({ voice, phone }) =>
    Effect.gen(function* () {
      phone.prepare = (device) => {
        // The call connects but only rings, so everything that needs an open call is refused.
        device.answer = async () => new FakeCall("ringing");
      };
      yield* voice.placeCall(place("x"));
      yield* settle;
      // Digits are checked before the connection: "1W" fails on its capital letter, while "1w" is
      // well formed and fails only because the call isn't open. The call "y" never existed, since
      // its number lacks the plus sign, so it can't be made active either.
      const refusals = [
        [voice.placeCall(place("x")), "This call is already being handled."],
        [
          voice.placeCall({ to: "6145550123", voiceCallId: "y" }),
          "A voiceCallId and an E.164 phone number are required.",
        ],
        [voice.startCall({ id: "", to: TO }, async () => ""), "A call ID and an E.164 phone number are required."],
        [voice.sendDigits("x", "1W"), "Use digits, *, #, or w for a pause."],
        [voice.sendDigits("x", "1w"), "The call is not connected."],
        [voice.setMuted("x", true), "The call is not connected."],
        [voice.setActiveCall("y"), "This call cannot be resumed."],
      ] as const;
      for (const [work, message] of refusals) {
        // Flipping makes the test fail if the work unexpectedly succeeds.
        expect(yield* Effect.flip<void, Error, never>(work)).toMatchObject({ message });
      }
    }),
  ));

import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { useVoicemailUpload } from "./use-voicemail-upload";

const wav = (bytes: number, type = "audio/wav") => new Blob([new Uint8Array(bytes)], { type });
const GREETING = { kind: "inbound" } as const;

afterEach(() => vi.unstubAllGlobals());

async function open(save: (args: object) => Promise<null>) {
  const action = vi.fn(async (_reference: unknown, args: object) =>
    "publicUrl" in args ? save(args) : { pathname: "http://store/upload/1?t=token", token: "token" },
  );
  const put = vi.fn(async () => Response.json({ url: "http://store/1" }));
  vi.stubGlobal("fetch", put);
  let upload!: ReturnType<typeof useVoicemailUpload>;
  const Screen = () => {
    upload = useVoicemailUpload();
    return null;
  };
  await render(
    <ConvexProvider client={{ action } as unknown as ConvexReactClient}>
      <Screen />
    </ConvexProvider>,
  );
  return { upload, action, put };
}

test("a save that failed is repeated with the file that is there", async () => {
  const save = vi
    .fn<(args: object) => Promise<null>>()
    .mockRejectedValueOnce(new Error("Not now."))
    .mockResolvedValue(null);
  const { upload, put } = await open(save);
  const onUploaded = vi.fn<(url: string) => void>();
  await expect(upload(wav(45), GREETING, onUploaded)).rejects.toThrow("Not now.");
  expect(onUploaded.mock.calls).toEqual([["http://store/1"]]);
  await upload(wav(45), GREETING, onUploaded, "http://store/1");
  expect(put).toHaveBeenCalledOnce();
  expect(save.mock.calls).toEqual(
    Array.from({ length: 2 }, () => [{ publicUrl: "http://store/1", recording: GREETING }]),
  );
});

test.each([
  ["no sound", wav(44), "Couldn't prepare the audio. Please record it again."],
  ["another format", wav(4000, "audio/webm"), "Couldn't prepare the audio. Please record it again."],
  ["too much", wav(10_485_761), "The recording is too long. Please record a shorter message."],
])("a recording with %s is never sent", async (_what, recording, reason) => {
  const { upload, action } = await open(async () => null);
  await expect(upload(recording, GREETING, () => undefined)).rejects.toThrow(reason);
  expect(action).not.toHaveBeenCalled();
});

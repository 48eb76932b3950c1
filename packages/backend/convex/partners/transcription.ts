import { fetchWithin } from "@velto/utils/fetch-within";
import { choosePartner, type PartnerAccess } from "./choosePartner";

/** Transcribes a recording. Fails when the partner can't be reached. */
interface TranscriptionPartner {
  writeDown(sound: Blob): Promise<string>;
}

export const MP3 = "audio/mpeg";
export const LONGEST_ANSWER = 5 * 60_000;

/** Uses the interface that most speech services share. The service chooses the model where none is set. */
const client = ({ address, key }: PartnerAccess): TranscriptionPartner => ({
  async writeDown(sound) {
    const { TRANSCRIPTION_MODEL: model } = process.env;
    const body = new FormData();
    // Services tell the format by the name's ending.
    body.set("file", sound, sound.type === MP3 ? "call.mp3" : "call.wav");
    if (model) body.set("model", model);
    const response = await fetchWithin(LONGEST_ANSWER, address, {
      method: "POST",
      headers: { authorization: `Bearer ${key}` },
      body,
    });
    if (!response.ok) throw new Error(`The transcription service answered with status ${response.status}.`);
    const { text } = (await response.json()) as { text?: unknown };
    if (typeof text !== "string") throw new Error("The transcription service gave no text.");
    return text.trim();
  },
});

/** Hears the same in every recording. */
const standIn: TranscriptionPartner = {
  writeDown: async () => "Hello, I'm calling about my loan. Please call me back when you can.",
};

export const transcriptionPartner = () =>
  choosePartner({ settings: "TRANSCRIPTION", client, standIn, missing: "No transcription service is connected." });

/** Telephone quality: what a voicemail is played back in. */
export const WAV_SAMPLE_RATE = 8000;
export const WAV_CHANNEL_COUNT = 1;
export const WAV_BITS_PER_SAMPLE = 16;

const BYTES_PER_SAMPLE = WAV_BITS_PER_SAMPLE / 8;
const HEADER_LENGTH = 44;

/** Writes the first channel as an uncompressed WAV file. */
export function encodeAudioBufferAsWav(audio: Pick<AudioBuffer, "getChannelData" | "sampleRate">): ArrayBuffer {
  const samples = audio.getChannelData(0);
  const dataLength = samples.length * BYTES_PER_SAMPLE;
  const blockAlign = WAV_CHANNEL_COUNT * BYTES_PER_SAMPLE;
  const view = new DataView(new ArrayBuffer(HEADER_LENGTH + dataLength));

  const writeName = (offset: number, name: string) => {
    for (let at = 0; at < name.length; at++) view.setUint8(offset + at, name.charCodeAt(at));
  };
  writeName(0, "RIFF");
  view.setUint32(4, HEADER_LENGTH - 8 + dataLength, true);
  writeName(8, "WAVE");
  writeName(12, "fmt ");
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, WAV_CHANNEL_COUNT, true);
  view.setUint32(24, audio.sampleRate, true);
  view.setUint32(28, audio.sampleRate * blockAlign, true);
  view.setUint16(32, blockAlign, true);
  view.setUint16(34, WAV_BITS_PER_SAMPLE, true);
  writeName(36, "data");
  view.setUint32(40, dataLength, true);

  for (let at = 0; at < samples.length; at++) {
    const sample = Math.min(Math.max(samples[at]!, -1), 1);
    // The scale has one step more below zero than above. Writing drops the fraction.
    view.setInt16(HEADER_LENGTH + at * BYTES_PER_SAMPLE, sample * (sample < 0 ? 32768 : 32767), true);
  }
  return view.buffer;
}

/**
 * Turns a recording into the one format that every phone line plays. A recording that can't be read comes back
 * unchanged: callers that need the format check its type.
 */
export async function normalizeAudioBlobToWav(recording: Blob): Promise<Blob> {
  if (recording.type === "audio/wav" || typeof window === "undefined") return recording;
  if (!("AudioContext" in window) || !("OfflineAudioContext" in window)) return recording;
  const decoder = new AudioContext();
  try {
    const decoded = await decoder.decodeAudioData(await recording.arrayBuffer());
    const length = Math.max(1, Math.ceil(decoded.duration * WAV_SAMPLE_RATE));
    const target = new OfflineAudioContext(WAV_CHANNEL_COUNT, length, WAV_SAMPLE_RATE);
    const source = target.createBufferSource();
    source.buffer = decoded;
    source.connect(target.destination);
    source.start();
    return new Blob([encodeAudioBufferAsWav(await target.startRendering())], { type: "audio/wav" });
  } catch {
    return recording;
  } finally {
    decoder.close().catch(() => undefined);
  }
}

// Cuts a piece out of a stored recording, without playing it.

/** Kilobits a second by the number in a frame's header, for the newest version of the format and for the older ones. */
const BITRATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
] as const;
const RATES = [44_100, 48_000, 32_000] as const;

interface Mp3Frame {
  bytes: number;
  ms: number;
}

/** The frame that begins at this byte; undefined when none does. Each frame can be played by itself. */
function mp3Frame(sound: Uint8Array, at: number): Mp3Frame | undefined {
  const [sync = 0, kind = 0, rates = 0] = sound.subarray(at, at + 3);
  const isLayer3 = sync === 0xff && (kind & 0xe6) === 0xe2;
  const version = (kind >> 3) & 3;
  const isNewest = version === 3;
  const bitrate = BITRATES[isNewest ? 0 : 1][rates >> 4];
  const rate = RATES[(rates >> 2) & 3];
  if (!isLayer3 || version === 1 || !bitrate || !rate) return undefined;
  const samplesPerSecond = rate / (isNewest ? 1 : version === 2 ? 2 : 4);
  const samples = isNewest ? 1152 : 576;
  const bytes = Math.floor((samples * bitrate * 125) / samplesPerSecond) + ((rates >> 1) & 1);
  return { bytes, ms: (samples * 1000) / samplesPerSecond };
}

function cutMp3(sound: Uint8Array<ArrayBuffer>, from: number, to: number): Uint8Array<ArrayBuffer> {
  let [at, time, start, end] = [0, 0, sound.length, 0];
  while (at < sound.length && time < to) {
    const frame = mp3Frame(sound, at);
    // Tags stand before the first frame and after the last one.
    if (!frame) {
      at += 1;
      continue;
    }
    if (time >= from) start = Math.min(start, at);
    at += frame.bytes;
    time += frame.ms;
    end = at;
  }
  return sound.slice(start, Math.max(start, end));
}

const WAV_HEADER = 44;

function cutWav(sound: Uint8Array<ArrayBuffer>, from: number, to: number): Uint8Array<ArrayBuffer> {
  const header = new DataView(sound.slice(0, WAV_HEADER).buffer);
  const bytesPerMs = header.getUint32(28, true) / 1000;
  const sampleBytes = header.getUint16(32, true);
  const place = (ms: number) => WAV_HEADER + Math.floor((ms * bytesPerMs) / sampleBytes) * sampleBytes;
  const piece = sound.subarray(place(from), place(to));
  header.setUint32(4, WAV_HEADER - 8 + piece.length, true);
  header.setUint32(40, piece.length, true);
  const file = new Uint8Array(WAV_HEADER + piece.length);
  file.set(new Uint8Array(header.buffer));
  file.set(piece, WAV_HEADER);
  return piece.length > 0 ? file : new Uint8Array();
}

/** The sound between two times, in milliseconds; empty when the recording has none there. */
export const cutSound = (
  sound: Uint8Array<ArrayBuffer>,
  isMp3: boolean,
  { from, to }: { from: number; to: number },
): Uint8Array<ArrayBuffer> => (isMp3 ? cutMp3 : cutWav)(sound, from, to);

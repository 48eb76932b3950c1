import { FRAME_SAMPLES, type Frame, RATE } from "./frame";

const HEADER_BYTES = 44;

export function encodeWav(frames: readonly Frame[]): Buffer {
  const size = frames.reduce((sum, frame) => sum + frame.length * 2, 0);
  const file = Buffer.alloc(HEADER_BYTES + size);
  file.write("RIFF", 0, "latin1");
  file.writeUInt32LE(HEADER_BYTES - 8 + size, 4);
  file.write("WAVEfmt ", 8, "latin1");
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write("data", 36, "latin1");
  file.writeUInt32LE(size, 40);
  let offset = HEADER_BYTES;
  for (const frame of frames) for (const sample of frame) offset = file.writeInt16LE(sample, offset);
  return file;
}

/** The sound of a recording made by this program; any other file is refused. */
export function decodeWav(file: Buffer): Frame[] {
  const isOurs =
    file.length >= HEADER_BYTES &&
    file.toString("latin1", 0, 4) === "RIFF" &&
    file.toString("latin1", 8, 12) === "WAVE" &&
    file.readUInt16LE(22) === 1 &&
    file.readUInt32LE(24) === RATE &&
    file.readUInt16LE(34) === 16;
  if (!isOurs) throw new Error("The recording isn't a telephone sound file.");
  const frames: Frame[] = [];
  for (let at = HEADER_BYTES; at + 1 < file.length; at += FRAME_SAMPLES * 2) {
    const frame = new Int16Array(FRAME_SAMPLES);
    for (let index = 0; index < FRAME_SAMPLES && at + index * 2 + 1 < file.length; index += 1) {
      frame[index] = file.readInt16LE(at + index * 2);
    }
    frames.push(frame);
  }
  return frames;
}

/** The processor's name in the worklet. */
export const PCM_PROCESSOR = "velto-remote-pcm";

/**
 * Turns sound into frames of 100 ms: 24,000 samples a second, one channel, 16 bit, little-endian. It runs on the audio
 * thread, apart from all other code, so its source is kept as text.
 */
export const pcmWorklet = `
const FRAME_BYTES = 4800;

class VeltoRemotePcm extends AudioWorkletProcessor {
  constructor() {
    super();
    this.begin();
    this.port.onmessage = ({ data }) => {
      if (data !== "flush") return;
      if (this.offset > 0) {
        const tail = this.view.buffer.slice(0, this.offset);
        this.port.postMessage(tail, [tail]);
        this.offset = 0;
      }
      this.port.postMessage("flushed");
    };
  }

  begin() {
    this.view = new DataView(new ArrayBuffer(FRAME_BYTES));
    this.offset = 0;
  }

  process(inputs) {
    for (const sample of inputs[0]?.[0] ?? []) {
      const value = Number.isFinite(sample) ? Math.max(-1, Math.min(1, sample)) : 0;
      this.view.setInt16(this.offset, Math.round(value * (value < 0 ? 32768 : 32767)), true);
      this.offset += 2;
      if (this.offset < FRAME_BYTES) continue;
      this.port.postMessage(this.view.buffer, [this.view.buffer]);
      this.begin();
    }
    return true;
  }
}

registerProcessor("${PCM_PROCESSOR}", VeltoRemotePcm);
`;

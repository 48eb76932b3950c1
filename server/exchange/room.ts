import type { Party } from "./party";
import { clamp, FRAME_SAMPLES, type Frame, silence } from "./sound/frame";

/** Mixes the sound of a call: each party hears all others; a held party neither hears nor is heard. */
export class Room {
  private readonly parties = new Set<Party>();
  private readonly held = new Set<Party>();
  /** Gets everybody's sound, but none while a party is on hold: what is said then isn't meant for all. */
  recorder: ((frame: Frame) => void) | undefined;
  /** Called with each party's sound, to show who is speaking. */
  onSpoken: ((party: Party, frame: Frame | undefined) => void) | undefined;

  add(party: Party): void {
    this.parties.add(party);
  }

  remove(party: Party): void {
    this.parties.delete(party);
    this.held.delete(party);
  }

  hold(party: Party, held: boolean): void {
    if (held) this.held.add(party);
    else this.held.delete(party);
  }

  tick(): void {
    const total = new Int32Array(FRAME_SAMPLES);
    const spoken = new Map<Party, Frame | undefined>();
    for (const party of this.parties) {
      // Read from held parties too: otherwise their sound would pile up and be heard late.
      const said = party.speak();
      const frame = this.held.has(party) ? undefined : said;
      spoken.set(party, frame);
      this.onSpoken?.(party, frame);
      frame?.forEach((sample, index) => (total[index]! += sample));
    }
    for (const [party, own] of spoken) {
      party.hear(this.held.has(party) ? silence() : Int16Array.from(total, (sum, at) => clamp(sum - (own?.[at] ?? 0))));
    }
    if (this.held.size === 0) this.recorder?.(Int16Array.from(total, clamp));
  }
}

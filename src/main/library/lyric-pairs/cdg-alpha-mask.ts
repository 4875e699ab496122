import { open } from 'node:fs/promises';
import { Refusal } from '../../../shared/refusal.ts';

export const PACKET_BYTES = 24;
const PACKETS_AT_ONCE = 1024;
/** Where a packet's 16 bytes of data begin. */
const DATA = 4;

const GRAPHICS = 9;
const MEMORY_PRESET = 1;
const DEFINE_TRANSPARENT = 28;
const LOAD_LOW_COLOURS = 30;
const LOAD_HIGH_COLOURS = 31;

/**
 * Says which colours of a disc hide what lies behind them: a second disc with the same drawings in greys, white for what
 * hides it. What was last filled over the whole screen is the background, and hides nothing.
 */
class AlphaMask {
  /** For each of the 16 colours, from 0 to 255. It holds from the next time that the colour is loaded. */
  readonly #pending = new Uint8Array(16).fill(255);
  readonly #opacity = new Uint8Array(16);
  #background = 0;

  /** Three packets for each packet of the disc: the decoder draws a picture for each, and the third is right. */
  write(packets: Buffer, mask: Buffer): void {
    mask.fill(0);
    for (let at = 0; at < packets.length; at += PACKET_BYTES) {
      const packet = packets.subarray(at, at + PACKET_BYTES);
      const instruction = (packet.readUInt8(0) & 63) === GRAPHICS ? packet.readUInt8(1) & 63 : 0;
      this.#follow(instruction, packet.subarray(DATA));
      const colours = mask.subarray(at * 3);
      this.#writeColours(colours, LOAD_LOW_COLOURS, 0);
      this.#writeColours(colours.subarray(PACKET_BYTES), LOAD_HIGH_COLOURS, 8);
      const drawing = colours.subarray(PACKET_BYTES * 2);
      const changesColours = [0, DEFINE_TRANSPARENT, LOAD_LOW_COLOURS, LOAD_HIGH_COLOURS].includes(instruction);
      if (changesColours) drawing.writeUInt8(GRAPHICS, 0);
      else packet.copy(drawing);
    }
  }

  #follow(instruction: number, data: Buffer): void {
    // Repetitions of a preset are for damaged discs.
    if (instruction === MEMORY_PRESET && (data.readUInt8(1) & 15) === 0) this.#background = data.readUInt8(0) & 15;
    else if (instruction === DEFINE_TRANSPARENT) {
      for (const index of this.#pending.keys()) this.#pending[index] = 255 - 4 * (data.readUInt8(index) & 63);
    } else if (instruction === LOAD_LOW_COLOURS) this.#opacity.set(this.#pending.subarray(0, 8));
    else if (instruction === LOAD_HIGH_COLOURS) this.#opacity.set(this.#pending.subarray(8), 8);
  }

  #writeColours(packet: Buffer, instruction: number, first: number): void {
    packet.writeUInt8(GRAPHICS, 0);
    packet.writeUInt8(instruction, 1);
    for (let entry = 0; entry < 8; entry += 1) {
      const index = first + entry;
      const level = index === this.#background ? 0 : Math.round((this.#opacity[index] ?? 0) / 17);
      const grey = level * 0x111;
      packet.writeUInt8(grey >> 6, DATA + entry * 2);
      packet.writeUInt8(grey & 63, DATA + entry * 2 + 1);
    }
  }
}

/** Writes the mask of a whole disc, which has complete packets only. */
export async function writeCdgAlphaMask(disc: string, maskPath: string, signal: AbortSignal): Promise<void> {
  await using source = await open(disc);
  await using target = await open(maskPath, 'wx', 0o600);
  const mask = new AlphaMask();
  const packets = Buffer.alloc(PACKETS_AT_ONCE * PACKET_BYTES);
  const masked = Buffer.alloc(packets.length * 3);
  for (;;) {
    signal.throwIfAborted();
    const { bytesRead } = await source.read(packets, 0, packets.length, null);
    if (bytesRead === 0) return;
    if (bytesRead % PACKET_BYTES !== 0) throw new Refusal('CDG data changed while preparing the backdrop.');
    mask.write(packets.subarray(0, bytesRead), masked.subarray(0, bytesRead * 3));
    await target.writeFile(masked.subarray(0, bytesRead * 3));
  }
}

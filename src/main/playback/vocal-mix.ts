/*
 * Keeps the volumes the host has set for the stems of the playing song and offers them, with
 * labels, as a status. Every path goes through the `status` getter, which also drops the volumes
 * of an earlier performance, so `set` and `publish` work on the current song. `set` checks a
 * command, stores the volume and has the display published; `publish` sends the status to the host
 * window when its text differs from the last one sent.
 */
import { vocalMix as channel, type VocalMixStatus } from '../../bridges/vocal-mix.ts';
import type { Stem, StemRole } from '../../domain/songs/stems.ts';
import { hasOnlyKeys, isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

/**
 * The volumes here apply to stems the host has not set, and again after a reset.
 */
const ROLES: Readonly<Record<StemRole, { readonly label: string; readonly volume: number }>> = {
  instrumental: { label: 'Instrumental', volume: 1 },
  backing: { label: 'Backing Vocals', volume: 1 },
  // The singer takes its place.
  lead: { label: 'Lead Vocals', volume: 0 },
  other: { label: 'Other Audio', volume: 1 },
};
const LONGEST_VOICE = 100;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they come from a file.
const CONTROL_CHARACTERS = /[\0-\x1f\x7f]/g;

/** How loud the parts of the song are that plays. What the host sets holds for this performance. */
export class VocalMix {
  readonly #running: Running;
  readonly #services: Uses<'songOnDisplay'>;
  /**
   * The performance that `#volumes` belongs to; stem ids may recur in another one.
   */
  #generation: string | null = null;
  /**
   * Holds just what the host has set. A set volume of 0 counts as set, since the fallback to the
   * role is taken for a missing entry.
   */
  #volumes: ReadonlyMap<number, number> = new Map();
  /**
   * The last status sent, as JSON. A null status becomes the text 'null', which differs from this
   * initial null, so the first `publish` sends even when no song has parts.
   */
  #told: string | null = null;

  constructor(running: Running, services: Uses<'songOnDisplay'>) {
    this.#running = running;
    this.#services = services;
  }

  /** Null: the song that plays has no parts. */
  get status(): VocalMixStatus | null {
    const { recording } = this.#services.songOnDisplay;
    // Without a recording this is null even while something plays, so a reading at that moment
    // also forgets the volumes.
    const generation = (recording && this.#running.state.playback?.generationId) ?? null;
    if (generation !== this.#generation) {
      this.#generation = generation;
      this.#volumes = new Map();
    }
    if (!recording || generation === null) return null;
    const { stems } = recording;
    return {
      generation,
      stems: stems.map((stem) => ({
        id: stem.id,
        role: stem.role,
        label: labelOf(stem, stems),
        volume: this.#volumes.get(stem.id) ?? ROLES[stem.role].volume,
      })),
    };
  }

  /** Tells the host window when it is another one. */
  publish(): void {
    const { status } = this;
    const text = JSON.stringify(status);
    if (text === this.#told) return;
    this.#told = text;
    this.#running.tellHost(channel.vocalMix.subscribe, status);
  }

  /** Refuses with its sentence, and leaves the mix as it was. */
  set(command: unknown): VocalMixStatus {
    if (this.#running.shuttingDown) throw new Refusal('The application is closing.');
    // Read before anything is checked or stored: the getter clears the volumes of an earlier song,
    // which would otherwise be copied into the new map below.
    const { status } = this;
    if (!isRecord(command)) throw new Refusal('Choose a current KaraFun audio channel.');
    const { generation, reset, stemId, volume } = command;
    if (!status || generation !== status.generation) {
      throw new Refusal('The KaraFun song changed. Reopen Vocal Mix.');
    }
    if (!hasOnlyKeys(command, reset === true ? ['generation', 'reset'] : ['generation', 'stemId', 'volume'])) {
      throw new Refusal('Invalid KaraFun mix command.');
    }
    if (reset === true) this.#volumes = new Map();
    else {
      const stem = status.stems.find(({ id }) => id === stemId);
      // Written as a negated range so that NaN is refused too; `volume < 0 || volume > 1` would
      // let it through.
      if (!stem || typeof volume !== 'number' || !(volume >= 0 && volume <= 1)) {
        throw new Refusal('Choose an available audio channel and a volume from 0 to 100%.');
      }
      this.#volumes = new Map(this.#volumes).set(stem.id, volume);
    }
    this.#running.publishDisplay();
    // Read again, because the status from above still has the old volumes.
    return this.status ?? status;
  }
}

function labelOf(stem: Stem, stems: readonly Stem[]): string {
  const { label } = ROLES[stem.role];
  // Stems are numbered within their role, and only when several share it: of two backing stems the
  // second becomes 'Backing Vocals 2'. `indexOf` compares by identity, so `stem` must come from
  // `stems` itself.
  const alike = stems.filter(({ role }) => role === stem.role);
  const number = alike.length > 1 ? ` ${alike.indexOf(stem) + 1}` : '';
  // Control characters go first, so that spaces around them can be trimmed and don't use up the
  // 100 characters.
  const voice = (stem.voice ?? '').replace(CONTROL_CHARACTERS, '').trim().slice(0, LONGEST_VOICE);
  return `${label}${number}${voice && ` · ${voice}`}`;
}

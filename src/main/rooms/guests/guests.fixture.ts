/*
 * Sets up a running main process with a saved show, and phones that act as its guests. guestsTrial
 * opens a real SQLite file in the profile folder, puts a new store and a new remote authority on
 * it, then saves and installs the show. A Phone first joins or resumes in a room, which gives it
 * its session, and can then send requests that carry the show's current revision.
 */
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import { newSecret } from '../../../machine/secrets.ts';
import type { GuestOutcome } from '../../../remote/guest-records.ts';
import { type RunningTrial, runningTrial } from '../../running.fixture.ts';
import { migrateShowSchema } from '../../store/migration.ts';
import { Store } from '../../store/store.ts';
import type { GuestAuthority } from './guest-authority.ts';
import type { GuestProviderCatalog } from './guest-providers.ts';
import { createRemoteAuthority } from './remote-authority.ts';

export interface GuestsTrial extends RunningTrial {
  /** The connection of the show. */
  db: DatabaseSync;
  /** Reads the show from the disk, as the next start does. */
  restart(): void;
}

export const SHOW: ShowState = {
  ...createInitialState('show-of-the-night', 'epoch-of-the-run'),
  versions: [
    { id: 'version-1', title: 'Harbour Lights', artist: 'The Lanterns', rating: 'clean' },
    { id: 'version-2', title: 'Paper Moon', artist: 'Ida Quill', rating: 'clean' },
  ],
};

/**
 * Used when a test passes null for the providers: only local songs, and a search that finds
 * nothing.
 */
const OWN_FILES: GuestProviderCatalog = {
  sources: () => ['local'],
  generation: () => '',
  search: async () => [],
  pageKaraokeNerds: null,
};

/** The main process with a show that guests can join. */
export function guestsTrial(show: ShowState, providers: GuestProviderCatalog | null): GuestsTrial {
  const trial = runningTrial();
  const { running, parts, services } = trial;
  // Each opening replaces the store and the authority. After a restart, tests must read db and
  // services.remoteAuthority anew, as those taken before belong to the earlier opening.
  const open = () => {
    const db = new DatabaseSync(join(running.profileFolder, 'show.sqlite'));
    migrateShowSchema(db);
    parts.store?.close();
    parts.store = new Store(db);
    services.remoteAuthority = createRemoteAuthority(running, services, providers ?? OWN_FILES);
    return db;
  };
  const guests: GuestsTrial = {
    ...trial,
    db: open(),
    restart() {
      guests.db = open();
      running.installShowState(running.store.load() ?? show);
    },
  };
  // Saved before anything else happens, so that a restart finds this show on the disk.
  running.store.save(show);
  running.installShowState(show);
  return guests;
}

/** A phone as a guest holds it. It sends what it last saw of the show. */
export class Phone {
  /**
   * Both secrets stay the same for the life of the phone, so joining again repeats the same
   * joinId.
   */
  readonly resumeSecret = newSecret();
  readonly joinId = newSecret();
  session = '';
  singerId = '';
  readonly #running: RunningTrial['running'];

  constructor({ running }: RunningTrial) {
    this.#running = running;
  }

  join(
    room: GuestAuthority,
    invitation: unknown,
    name: unknown = 'Ana',
    revision = this.#running.state.revision,
  ): this {
    // The room's answer is copied over the phone's own fields; until then session and singerId are
    // empty.
    Object.assign(this, room.join(invitation, this.joinId, this.resumeSecret, name, revision));
    return this;
  }

  resume(room: GuestAuthority): this {
    Object.assign(this, room.resume(this.resumeSecret));
    return this;
  }

  /** The command with what else it says. */
  command<Content extends object>(content: Content) {
    const { showId, hostEpoch, revision: expectedRevision } = this.#running.state;
    // content comes last, so a test can override any field, such as an outdated expectedRevision.
    // Each call makes a new commandId: to repeat a command, send the same object twice.
    return { commandId: newSecret(), showId, hostEpoch, expectedRevision, ...content };
  }

  request(room: GuestAuthority, versionId: string): GuestOutcome {
    return room.submit(this.session, this.command({ versionId }));
  }
}

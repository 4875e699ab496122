/*
 * Works out what the names of the songs' files say and writes it into the songs that were chosen.
 * A preview reads one slice of the library on a thread and gives each proposal a token. Applying
 * reads the chosen names again, keeps what has the same token and hasn't changed meanwhile, and
 * saves all of it as one new revision. Since the state can be replaced during each wait, it is
 * fetched anew afterwards.
 */
import { isDeepStrictEqual } from 'node:util';
import type {
  FilenameMetadataApplied,
  FilenameMetadataPart,
  FilenameMetadataSelection,
} from '../../../bridges/filename-metadata.ts';
import type { Settings } from '../../../domain/settings/settings.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { LibraryRunning } from '../library-running.ts';
import type { NamedSong } from './read-names.ts';
import { ReadNamesThread } from './read-names-thread.ts';

type Parsing = Pick<Settings, 'metadataTemplates' | 'metadataFormat'>;

/** How many songs are looked at in one part: more would hold up what plays. */
const PART = 500;

/** Reads again what the names of the library's files say, and changes the songs that the host chooses. */
export class FilenameMetadata {
  readonly #running: LibraryRunning;
  readonly #thread = new ReadNamesThread();

  constructor(running: LibraryRunning) {
    this.#running = running;
  }

  /** `start`: the `next` of the part before, or 0. */
  async preview(parsing: Parsing, includeUnchanged: boolean, start: number): Promise<FilenameMetadataPart> {
    const { versions } = this.#running.state;
    // Counts songs, not proposals. With 620 songs the first part ends at 500 and gives 500 as
    // next; the second would end at 1000 and gives null.
    const end = start + PART;
    const found = await this.#read(versions.slice(start, end), parsing, includeUnchanged);
    return { proposals: found.map(({ proposal }) => proposal), next: end < versions.length ? end : null };
  }

  async apply(selected: FilenameMetadataSelection): Promise<FilenameMetadataApplied> {
    const running = this.#running;
    const { metadataTemplates, metadataFormat } = running.settings;
    const before = running.state.versions;
    const tokens = new Map(selected.map(({ id, token }) => [id, token]));
    // An id that the library no longer has drops out here and turns up in failedIds at the end.
    const chosen = selected.flatMap(({ id }) => byId.find(before, id) ?? []);
    // A song that its name wouldn't change gives no row, so it counts as failed, too.
    const read = await this.#read(chosen, { metadataTemplates, metadataFormat }, false);
    if (running.shuttingDown) throw new Refusal('The application is closing.');

    // Taken after the wait. Building on the older state would undo whatever was changed while the
    // names were read.
    const { state, settings, store } = running;
    const isSameParsing = isDeepStrictEqual(
      [settings.metadataTemplates, settings.metadataFormat],
      [metadataTemplates, metadataFormat],
    );
    // Looked up a second time, as a song can get another file without the song itself changing.
    const paths = new Map(this.#named(chosen).map(({ version, path }) => [version.id, path]));
    /** Nothing of it changed while its name was read. */
    const isAsRead = ({ version, path }: NamedSong) =>
      isSameParsing &&
      paths.get(version.id) === path &&
      isDeepStrictEqual(byId.find(state.versions, version.id), version);
    // The token shows that the result is what the host saw in the preview. It can't show what
    // changed after the reading began, so that is compared as well.
    const changed = read
      .filter(({ proposal, song }) => tokens.get(proposal.id) === proposal.token && isAsRead(song))
      .map(({ next }) => next);
    if (changed.length > 0) {
      const next = { ...state, revision: state.revision + 1, versions: byId.replace(state.versions, changed) };
      // Saved first: if that throws, the new state is never installed.
      store.save(next);
      running.install(next, []);
    }
    const updated = new Set(changed.map(({ id }) => id));
    return { updated: updated.size, failedIds: selected.map(({ id }) => id).filter((id) => !updated.has(id)) };
  }

  async #read(versions: readonly LibraryVersion[], parsing: Parsing, includeUnchanged: boolean) {
    const songs = this.#named(versions);
    const { metadataTemplates: templates, metadataFormat: fallback } = parsing;
    if (songs.length === 0 || templates.length === 0) return [];
    // The thread hands back only proposals and new songs. This leads from their ids to the songs
    // as they were when they were sent, which applying compares with.
    const byVersion = new Map(songs.map((song) => [song.version.id, song]));
    const found = await this.#thread.read({ songs, templates, fallback, includeUnchanged });
    return found.flatMap((one) => {
      const song = byVersion.get(one.next.id);
      return song ? [{ ...one, song }] : [];
    });
  }

  /** A song without a file has no name to read. */
  #named(versions: readonly LibraryVersion[]): readonly NamedSong[] {
    const places = this.#running.store.mediaLocationsOf(versions.map(({ id }) => id));
    // For a converted song the name of the file it was made from counts.
    const paths = new Map(places.map(({ id, path, sourcePath }) => [id, sourcePath ?? path]));
    return versions.flatMap((version) => {
      const path = paths.get(version.id);
      return path === undefined ? [] : [{ version, path }];
    });
  }
}

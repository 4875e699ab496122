/*
 * Answers calls about the files behind the songs: where they lie, which are lost, relinking,
 * removal, tags, tools and imports. The list of files is worked out from the show state at each
 * call, so a removal through `remove` shows at once. Lost files come from the `lost` parameter of
 * the page's address, less those in `relinked`. Imports don't run here: tests set their progress
 * through two global functions.
 */
import {
  type EmbeddedMetadataResult,
  type ImportJobProgress,
  type LibraryFileResult,
  library,
} from '../../src/bridges/library.ts';
import { type LyricPairImportProgress, lyricPairs } from '../../src/bridges/lyric-pairs.ts';
import { type MediaToolResult, mediaTools } from '../../src/bridges/media-tools.ts';
import type { HostActionResult } from '../../src/bridges/show.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

/**
 * An import with nothing in it, which tests complete with the few numbers they care about.
 */
const NO_IMPORT: ImportJobProgress = {
  jobId: 'import',
  phase: 'completed',
  discovered: 0,
  processed: 0,
  imported: 0,
  duplicates: 0,
  failed: 0,
  cancelled: 0,
  needsReview: 0,
  directoriesScanned: 0,
  skippedUnsupported: 0,
  current: null,
};

const REASONS = ['missing', 'invalid', 'unavailable'] as const;

/**
 * What the handlers need of the show: a fresh look at its state, and a way to take songs out that
 * may be refused.
 */
export interface StandInLibrary {
  state(): ShowState;
  remove(versionIds: readonly string[]): HostActionResult;
}

/** The files of the songs: two folders, and some can be lost until they are relinked. */
export function answerLibraryFiles({ answer, push }: AnsweredBridge, { state, remove }: StandInLibrary): void {
  const relinked = new Set<string>();
  /** Two files of five. */
  const filesAreLost = new URLSearchParams(location.search).has('lost');
  // Songs from online sources and removed ones have no entry. The index counts what is left, and
  // the two folders take turns along it.
  const entries = () =>
    state()
      .versions.filter(({ source, removedFromLibrary }) => !source && !removedFromLibrary)
      .map(({ id, title }, index) => ({
        id,
        filename: `${title}.mp4`,
        folder: index % 2 ? '/media/karaoke/Songbarn' : '/media/karaoke/Parlour',
      }));

  answer(library.getLibraryMediaEntries, entries);
  // The two indexes differ. The first counts all files and picks positions 0, 1, 5, 6 and so on;
  // the second counts only the lost ones, gives the second of them an empty filename and deals out
  // the reasons in turn. The ten local songs of the small show give four issues.
  const issues = () =>
    entries()
      .filter(({ id }, index) => filesAreLost && index % 5 < 2 && !relinked.has(id))
      .map(({ id, filename }, index) => ({
        versionId: id,
        filename: index === 1 ? '' : filename,
        reason: REASONS[index % REASONS.length] ?? 'missing',
      }));
  answer(library.getMissingLocalMedia, () => issues().map(({ versionId }) => versionId));
  answer(library.reviewMedia, () => ({ status: 'completed', checked: entries().length, issues: issues() }) as const);
  answer(library.cancelMediaReview, () => {});
  answer(library.relinkMedia, (id): LibraryFileResult => {
    relinked.add(id);
    return { ok: true, notice: 'Song file relinked.' };
  });
  answer(library.removeLocalMedia, (selection): LibraryFileResult => {
    // A whole folder would have to be picked in a dialog, so this answers as if the host had
    // closed it.
    if (selection.kind === 'folder') return { ok: true, cancelled: true };
    const chosen = entries().find(({ id }) => id === selection.id);
    // `file` takes one song; the remaining kind takes all that share the folder of the chosen one.
    // An unknown id matches nothing. The ids are collected before `remove`, because the entries
    // are gone afterwards.
    const ids = entries()
      .filter(({ id, folder }) => (selection.kind === 'file' ? id === selection.id : folder === chosen?.folder))
      .map(({ id }) => id);
    const reply = remove(ids);
    if (!reply.ok) return { ok: false, error: reply.error };
    return { ok: true, notice: `${ids.length} songs removed from the library. Files were kept.` };
  });

  answer(library.cancelEmbeddedMetadata, () => {});
  answer(library.readEmbeddedMetadata, (id): EmbeddedMetadataResult => {
    const title = state().versions.find((version) => version.id === id)?.title;
    return title ? { status: 'ready', title: `${title} (Karaoke)`, artist: null } : { status: 'unsupported' };
  });

  let ytDlpReady = false;
  answer(mediaTools.mediaToolStatus, (channel) => ({
    ytDlpVersion: channel === 'stable' ? '2026.11.23' : null,
    ytDlpReady,
    installYtDlpWith: null,
    ...{ ffmpeg: true, ffprobe: false, installWith: null },
  }));
  answer(mediaTools.prepareMediaDownloader, (): MediaToolResult => {
    ytDlpReady = true;
    return { ok: true };
  });

  // Three cases: null means no import, a progress object is answered as it is, and an error is
  // thrown at whoever asks.
  let pair: LyricPairImportProgress | Error | null = null;
  answer(lyricPairs.cdg.status, () => {
    if (pair instanceof Error) throw pair;
    return pair;
  });
  answer(lyricPairs.cdg.cancel, () => {
    throw new Error('No.');
  });

  let last: ImportJobProgress | null = null;
  answer(library.imports.status, () => last);
  answer(library.imports.cancel, () => false);
  // With 60 files processed, offset 50 and limit 25, `end` is 60: ten rows, numbered 51 to 60, and
  // no next offset. An offset past the total gives an empty page. The second row of each page
  // needs review.
  answer(library.imports.results, (jobId, offset, limit) => {
    const total = last?.processed ?? 0;
    const end = Math.min(offset + limit, total);
    const items = Array.from({ length: Math.max(0, end - offset) }, (_, index) => ({
      name: `${jobId} ${offset + index + 1}.mp4`,
      kind: 'file' as const,
      outcome: 'imported' as const,
      needsReview: index === 1,
    }));
    return { items, offset, nextOffset: end < total ? end : null, total };
  });
  Object.assign(globalThis, {
    /** For tests: how far the import of a pair is. Null: nobody can tell. */
    tellPairImport(change: Partial<LyricPairImportProgress> | null) {
      const begun = { id: 'pair', phase: 'preparing', name: 'Fog.cdg', seconds: 0, message: '' } as const;
      pair = change ? { ...begun, ...change } : new Error('Nobody knows.');
    },
    /** For tests: how far an import is. */
    tellImport(change: Partial<ImportJobProgress>) {
      // Starts from `NO_IMPORT` each time, so numbers from an earlier call don't linger.
      last = { ...NO_IMPORT, ...change };
      push(library.imports.subscribe, last);
    },
  });
}

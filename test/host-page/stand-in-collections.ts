/*
 * Keeps the playlists, the singing history and the imported lists in one `snapshot`, and answers
 * playlist files and show reports beside it. The snapshot is made once from the show as it is at
 * the start; later edits replace it with what `change` returns. Songs for previews, imports and
 * report tracks are read from the live show state at each call. A playlist file goes through two
 * steps: the preview hands out a token, and applying or discarding uses it up.
 */
import { collections } from '../../src/bridges/collections.ts';
import { foundSongs } from '../../src/bridges/community-catalog.ts';
import { exports, type PlaylistImportResult, type PlaylistPreview } from '../../src/bridges/exports.ts';
import { type ShowReport, showReports } from '../../src/bridges/show-reports.ts';
import {
  type CollectionsSnapshot,
  IMPORTED_OTHER_ID,
  KJ_PICKS_ID,
  type PlaylistAction,
} from '../../src/domain/library/collections.ts';
import type { DiscoveredResultSelection } from '../../src/domain/library/online-songs.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

/**
 * The position gives the playlist its id and also decides how many songs it gets in
 * `firstSnapshot`. "somebody else" is not an id that `smallShow` gives to a singer, so there that
 * playlist has an owner who is not in the show.
 */
const PLAYLISTS: readonly (readonly [name: string, singerId: string])[] = [
  ['Duets with Dae-ho', 'singer-0'],
  ['Afternoon Practice', 'singer-2'],
  ['Encore, If They Ask', 'singer-8'],
  ['Kitchen Disco', 'singer-3'],
  ['Songs My Mother Will Recognise', 'singer-5'],
  ['Try Again Next Week', 'somebody else'],
  ['Вечір у порту', 'singer-7'],
  ['夜のドライブ', 'singer-4'],
];
const IMPORTED = ['Crowd Singalongs', '80s Floor Fillers', 'Christmas', 'Українською'];
const MINUTE = 60_000;
/**
 * The text has no time zone, so it is read as local time.
 */
const LAST_SHOW = Date.parse('2025-12-05T19:32:00');

interface Show {
  readonly state: () => ShowState;
  /** Gives the id that the song has in the library. */
  readonly takeIn: (song: DiscoveredResultSelection) => string;
}

/** Playlists as a year of shows leaves them, a playlist file to import, and what was sung. */
export function answerCollections({ answer }: AnsweredBridge, { state, takeIn }: Show): void {
  let snapshot = firstSnapshot(state());
  // Works out the next snapshot and leaves the present one as it is. Nothing changes until the
  // caller assigns the result.
  const change = (action: PlaylistAction): CollectionsSnapshot => {
    const { playlists, items, imported } = snapshot;
    switch (action.type) {
      case 'create':
        return { ...snapshot, playlists: [...playlists, action] };
      case 'add':
        // Taking the pair out first keeps a song from standing twice in one playlist. Adding it
        // again moves it to the end.
        return { ...snapshot, items: [...without(items, action), action] };
      case 'remove':
        return { ...snapshot, items: without(items, action) };
      case 'create-imported':
        return { ...snapshot, imported: { ...imported, playlists: [...imported.playlists, action] } };
      case 'rename-imported': {
        const renamed = imported.playlists.map((one) => (one.id === action.playlistId ? { ...one, ...action } : one));
        return { ...snapshot, imported: { ...imported, playlists: renamed } };
      }
      // An imported song lies in one playlist at a time, so its old entry is dropped wherever it
      // was, not just in the target.
      case 'move-imported': {
        const others = imported.items.filter(({ versionId }) => versionId !== action.versionId);
        return { ...snapshot, imported: { ...imported, items: [...others, action] } };
      }
    }
  };
  // An item goes only if both ids match, hence the "or" between the differences: the same song in
  // another playlist stays. `change` may use this function although it stands above it, since it
  // first runs when a handler is called.
  const without = (items: CollectionsSnapshot['items'], { playlistId, versionId }: CollectionsSnapshot['items'][0]) =>
    items.filter((item) => item.playlistId !== playlistId || item.versionId !== versionId);

  answer(collections.getCollections, () => snapshot);
  answer(collections.mutateCollections, (action) => {
    snapshot = change(action);
    return snapshot;
  });
  // The song has to enter the library first, because the playlist item needs the id that `takeIn`
  // returns.
  answer(foundSongs.saveDiscoveredKjPick, (song) => {
    snapshot = change({ type: 'add', playlistId: KJ_PICKS_ID, versionId: takeIn(song) });
    return snapshot;
  });

  /** For tests: the files that were read and not forgotten again. */
  const held = new Set<string>();
  // Tests get the set itself, not a copy, so they see each token come and go.
  Object.assign(globalThis, { heldPreviews: held });
  answer(exports.historyExportStatus, () => ({ cleanupNeeded: false, published: false }));
  answer(exports.exportHistory, () => ({ status: 'saved', count: 412 }) as const);
  answer(exports.exportPlaylist, () => ({ status: 'saved', count: 10, omitted: 1 }) as const);
  answer(exports.previewPlaylist, (): PlaylistPreview => {
    const token = crypto.randomUUID();
    held.add(token);
    const statuses = [
      'matched',
      'matched',
      'unavailable',
      'matched',
      'ambiguous',
      'unidentified',
      'duplicate',
    ] as const;
    // Seven statuses repeat over 38 songs, which makes 17 matched ones: three in each of five full
    // rounds and two in the rest. In an empty library the index is NaN, no version is found, and
    // title and artist become empty strings.
    const songs = Array.from({ length: 38 }, (_, index) => {
      const { title = '', artist = '' } = state().versions[index % state().versions.length] ?? {};
      return { title, artist, status: statuses[index % statuses.length] ?? 'matched' };
    });
    return { status: 'ready', token, name: 'Kitchen Disco', songs };
  });
  answer(exports.discardPlaylistPreview, (token) => void held.delete(token));
  answer(exports.applyPlaylist, (token, destination): PlaylistImportResult => {
    // Deleting is also the check. A token works once; one that was used, discarded or never given
    // out is `stale`.
    if (!held.delete(token)) return { status: 'stale' };
    const playlistId = destination.kind === 'kj' ? KJ_PICKS_ID : crypto.randomUUID();
    // The singer's playlist must exist before songs go into it. The KJ's picks are there from the
    // start, so that case only adds.
    if (destination.kind === 'singer') snapshot = change({ type: 'create', id: playlistId, ...destination });
    const songs = state().versions.slice(0, 5);
    for (const { id } of songs) snapshot = change({ type: 'add', playlistId, versionId: id });
    return { status: 'imported', playlistId, added: songs.length, skipped: 33 };
  });

  let isCurrent = true;
  // Made anew at each call, so that `active` follows `isCurrent`. Reports lie a week apart, newest
  // first. The length runs from 141.5 minutes upwards in scattered steps: index 4 adds 148 % 120 =
  // 28, which makes 169.5.
  const reports = (): readonly ShowReport[] =>
    Array.from({ length: 64 }, (_, index) => ({
      id: `report-${index}`,
      startedAt: LAST_SHOW - index * 7 * 24 * 60 * MINUTE,
      durationMs: (141.5 + ((index * 37) % 120)) * MINUTE,
      tracks: index === 1 ? 7 : 28 + (index % 30),
      singers: 14,
      photos: 6,
      applause: 41,
      active: isCurrent && index === 0,
    }));
  answer(showReports.showReports.page, (period, page) => {
    // With one report a week, days divided by 7 are the number of rows. `slice` drops a fraction:
    // 30 days give 4.29 and so 4 rows. `undefined` keeps all 64, which fill pages of 25, 25 and
    // 14, counted from 0.
    const rows = reports().slice(0, period === 'all' ? undefined : Number(period) / 7);
    return {
      totals: { shows: rows.length, durationMs: 792_270_000, tracks: 2731 },
      rows: rows.slice(25 * page, 25 * page + 25),
      page,
      pageCount: Math.ceil(rows.length / 25),
      active: isCurrent,
    };
  });
  // `report-1` lists 7 songs to agree with its `tracks` count in the rows. The page number is only
  // handed back.
  answer(showReports.showReports.tracks, (id, page) => ({
    tracks: state()
      .versions.slice(0, id === 'report-1' ? 7 : 12)
      .map(({ title, artist }, index) => ({ id: `${index}`, songId: `${id}-song-${index}`, title, artist })),
    page,
    pageCount: 1,
  }));
  answer(showReports.showReports.finish, () => {
    isCurrent = false;
  });
}

function firstSnapshot({ versions, singers }: ShowState): CollectionsSnapshot {
  const playlists = PLAYLISTS.map(([name, singerId], index) => ({ id: `playlist-${index}`, name, singerId }));
  // The first playlist takes up to 11 songs. A later one at index n takes n songs from position n:
  // index 3 gets versions 3, 4 and 5.
  const items = playlists.flatMap(({ id: playlistId }, index) =>
    versions.slice(index, index === 0 ? 11 : 2 * index).map(({ id: versionId }) => ({ playlistId, versionId })),
  );
  const imported = IMPORTED.map((name, index) => ({ id: `imported-custom-${index}`, name }));
  // Every third local song goes to "Other", the rest to the first two lists by even or odd index.
  // The other two named lists stay empty.
  const local = versions.filter(({ source }) => !source);
  return {
    playlists: [{ id: KJ_PICKS_ID, name: 'KJ Picks', singerId: null }, ...playlists],
    items,
    history: Array.from({ length: versions.length > 1000 ? 10_000 : 40 }, (_, index) => {
      // Steps of 5 spread the history over the library and wrap at its end. An empty library
      // leaves the id and the names empty.
      const { id = '', title = '', artist = '' } = versions[(index * 5) % versions.length] ?? {};
      // Every seventh entry, from index 6 on, has no singer, which shows as a null id and an empty
      // name.
      const singer = index % 7 === 6 ? undefined : singers[(index * 3) % singers.length];
      // Entries run from newest to oldest, five minutes apart: index 0 lies 140 minutes after the
      // start of the last show, index 28 exactly at it, and later ones before it.
      return {
        generationId: `generation-${index}`,
        singerId: singer?.id ?? null,
        singer: singer?.name ?? '',
        versionId: id,
        title,
        artist,
        outcome: index % 5 === 3 ? 'skipped' : 'completed',
        at: new Date(LAST_SHOW + (140 - 5 * index) * MINUTE).toISOString(),
      };
    }),
    imported: {
      playlists: [...imported, { id: IMPORTED_OTHER_ID, name: 'Other' }],
      items: local.map(({ id: versionId }, index) => ({
        playlistId: index % 3 === 2 ? IMPORTED_OTHER_ID : `imported-custom-${index % 2}`,
        versionId,
      })),
    },
    everPlaylistedVersionIds: [],
  };
}

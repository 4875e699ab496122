/*
 * Builds one complete show state from two fixed lists, one of names and one of songs. Positions
 * become ids: the song at index 3 is `version-3`, the name at index 3 is `singer-3`, and requests
 * point at both by those ids. The result lies over a fresh initial state, so fields that are not
 * set here keep their initial values. Reordering either list therefore changes who sings what.
 */
import { createInitialState } from '../../src/domain/show/initial-state.ts';
import type { QueueRequest, ShowState } from '../../src/domain/show/state.ts';
import type { LibraryVersion } from '../../src/domain/songs/library-version.ts';

const SINGERS = [
  'Ottoline Marsh',
  'Dae-ho Lim',
  'Mo',
  'Ines Vaara-Lindqvist',
  'さくら',
  'Maximiliana Featheringstone-Okonkwo',
  'Big Dave',
  'Юрій',
  'Jonathan',
  'Priya Raghunathan',
];

/**
 * `id` and `rating` may be left out, because `smallShow` fills them in. A song without `source`
 * counts as a local file where library files and imported playlists are answered.
 */
const SONGS: readonly (Omit<LibraryVersion, 'id' | 'rating'> & Partial<LibraryVersion>)[] = [
  { title: 'The Night Bus Knows My Name', artist: 'Velda Quince', djCode: 'SBN-0412', isDuet: true },
  { title: 'Kettle Song', artist: 'Oona Brakespeare', djCode: 'SBN-0077' },
  {
    title: 'Seventeen Umbrellas',
    artist: 'The Unhurried Postmen',
    source: { provider: 'youtube', videoId: 'umbrellas17' },
  },
  {
    title: '夜風とミルクティー三杯目',
    artist: '三日月ラジオ部',
    source: { provider: 'karafun', catalog: 'catalog', songId: '88214' },
  },
  { title: 'I Left the Porch Light On for the Neighbour’s Cat', artist: 'Marrow & Thistle Revival Band' },
  { title: 'Gravel and Honey', artist: 'Tobias Wrenfield', rating: 'explicit' },
  { title: 'Трамвай до самого моря', artist: 'Нічний Ліхтарник', djCode: 'PRL-0931', isDuet: true },
  {
    title: 'Ode to a Borrowed Coat',
    artist: 'Velda Quince & the Loose Ends',
    source: { provider: 'partytyme', catalog: 'consumer', videoId: '40518' },
  },
  {
    title: '달빛 우체통 앞에서',
    artist: '은빛골목',
    source: { provider: 'karafun', catalog: 'community', songId: '90127' },
  },
  { title: 'Low Tide Telephone', artist: 'Kestrel Avenue Choir', djCode: 'SBN-0388' },
  { title: 'Fog', artist: 'Ida Pell', rating: 'unrated' },
  { title: 'Bright Side of the Allotment', artist: 'The Unhurried Postmen', djCode: 'SBN-0119' },
  { title: 'قارب من ورق الليمون', artist: 'فرقة الفنار الصغير', djCode: 'PRL-1476' },
  { title: 'Last Orders at the Observatory', artist: '' },
];

/** Names of every length and script, a duet on stage, nine in the queue, one singer away and one request to look at. */
export function smallShow(): ShowState {
  // The song is spread last, so its own rating beats the default: "Fog" stays `unrated` while
  // "Kettle Song" becomes `clean`.
  const versions = SONGS.map((song, index): LibraryVersion => ({ id: `version-${index}`, rating: 'clean', ...song }));
  // Twelve of the fourteen songs are requested. Index 0 plays as a duet, index 10 has no singer,
  // and index 11 is pending, so it has neither round nor order yet. The modulo wraps the singers:
  // index 9 gives (9 + 1) % 10, which is `singer-0` again.
  const queued = versions.slice(0, 12).map(
    (version, index): QueueRequest => ({
      id: `request-${index}`,
      versionId: version.id,
      singerId: index === 0 ? 'singer-0' : index === 10 ? null : `singer-${(index + 1) % SINGERS.length}`,
      ...(index === 0 && { coSingerId: 'singer-1' }),
      status: index === 0 ? 'playing' : index === 11 ? 'pending' : 'accepted',
      round: index === 11 ? null : index < 8 ? 3 : 4,
      order: index === 11 ? null : index + 1,
    }),
  );
  // `nextOrder` has to stay above the highest order in use, here 11. `playback` must name the
  // request whose status is `playing`.
  return {
    ...createInitialState('show', 'epoch'),
    revision: 40,
    singers: SINGERS.map((name, index) => ({
      id: `singer-${index}`,
      name,
      ...(name === 'Jonathan' && { unavailableUntilMs: Date.now() + 5 * 60_000 }),
    })),
    versions,
    requests: queued,
    currentRound: 3,
    nextOrder: 20,
    playback: { requestId: 'request-0', generationId: 'generation', status: 'playing' },
    usedGenerationIds: ['generation'],
  };
}

/*
 * Checks how songs of a playlist file find their versions here, and how the destination of an
 * import is read. The first test has one song for each outcome, the second pairs raw values with
 * what the parser makes of them.
 */
import { expect, test } from 'vitest';
import { matchPlaylist, parsePlaylistDestination } from './playlist-match.ts';

test('a song of a playlist file matches the one version with its recording', () => {
  const candidates = [
    { versionId: 'a', recording: 'youtube:aaaaaaaaaaa', allowed: true },
    { versionId: 'hidden', recording: 'youtube:bbbbbbbbbbb', allowed: false },
    { versionId: 'c1', recording: 'youtube:ccccccccccc', allowed: true },
    { versionId: 'c2', recording: 'youtube:ccccccccccc', allowed: false },
  ];
  // In turn: a match, the same recording again, a hidden version, a recording with two versions,
  // and one without a candidate. The fourth is ambiguous although just one of its two versions is
  // allowed.
  const recordings = ['aaaaaaaaaaa', 'aaaaaaaaaaa', 'bbbbbbbbbbb', 'ccccccccccc', 'ddddddddddd'];
  const songs = [{ recording: null }, ...recordings.map((id) => ({ recording: `youtube:${id}` }))];
  // Shows the version's id where there is one and otherwise the status, so 'a' stands for a match.
  expect(matchPlaylist(songs, candidates).map(({ status, versionId }) => versionId ?? status)).toEqual([
    'unidentified',
    'a',
    'duplicate',
    'unavailable',
    'ambiguous',
    'unavailable',
  ]);
});

// Null means refused: a surplus key, a name of 101 characters, or a NUL in the id. Spaces around a
// name are trimmed.
test.each([
  [{ kind: 'kj' }, { kind: 'kj' }],
  [{ kind: 'kj', name: 'Party' }, null],
  [
    { kind: 'singer', singerId: 's', name: ' Party ' },
    { kind: 'singer', singerId: 's', name: 'Party' },
  ],
  [{ kind: 'singer', singerId: 's', name: 'x'.repeat(101) }, null],
  [{ kind: 'singer', singerId: 's\0', name: 'Party' }, null],
])('the destination %j is read as %j', (value, destination) => {
  expect(parsePlaylistDestination(value)).toEqual(destination);
});

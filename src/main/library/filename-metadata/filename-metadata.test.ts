/*
 * Tests previewing and applying file names by way of the host's channel, so the checks on what the
 * window sends are covered, too. A trial library is filled with songs whose ids are their paths,
 * templates are saved or sent as a draft, and rows of a preview go back as id and token. The tests
 * then change songs or templates between the steps and look at what is still applied.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  type FilenameMetadataDraft,
  type FilenameMetadataPart,
  type FilenameMetadataProposal,
  filenameMetadata,
} from '../../../bridges/filename-metadata.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import { validState } from '../../../domain/show/valid-state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { type AnsweredQuestions, answeredQuestions } from '../../window-channels.fixture.ts';
import { type LibraryTrial, libraryTrial } from '../library-running.fixture.ts';
import { filenameMetadataAnswers } from './filename-metadata-channels.ts';

let trial: LibraryTrial;
let ask: AnsweredQuestions['ask'];
beforeEach(() => {
  trial = libraryTrial();
  const questions = answeredQuestions();
  ask = questions.ask;
  questions.channels.answer('host', filenameMetadata, filenameMetadataAnswers(trial.running));
});
afterEach(() => trial.close());

async function preview(draft: FilenameMetadataDraft | null): Promise<readonly FilenameMetadataProposal[]> {
  const found: FilenameMetadataProposal[] = [];
  // Collects all parts, as the host window must: a part without proposals isn't the end, only a
  // null start is.
  for (let start: number | null = 0; start !== null; ) {
    const part: FilenameMetadataPart = await ask(filenameMetadata.previewFilenameMetadata, draft, start);
    found.push(...part.proposals);
    start = part.next;
  }
  return found;
}

/** By the path of the host's file, which also is the song's id. */
function fillLibrary(songs: Readonly<Record<string, Partial<LibraryVersion>>>): void {
  const versions = Object.entries(songs).map(([id, version]) => ({
    ...{ id, title: 'Track', artist: '', rating: 'clean' as const },
    ...version,
  }));
  trial.state = { ...trial.state, versions };
  const media = versions.map(({ id }, index) => {
    // A song whose id isn't an .mp4 counts as converted: its media lies in the profile, and the
    // host's own file is kept as the source path.
    const isMade = !id.endsWith('.mp4');
    const fingerprint = index.toString(16).padStart(64, '0');
    return { id, path: isMade ? `/profile/${index}.mp4` : id, fingerprint, ...(isMade && { sourcePath: id }) };
  });
  trial.running.store.save(trial.state, media);
}

function saveTemplates(...metadataTemplates: readonly string[]): void {
  trial.settings = { ...trial.settings, metadataTemplates };
}

test('a name is read by templates alone, and what the song has besides stays', async () => {
  fillLibrary({
    '/songs/TK-1 - Ida Pell - Fog.mp4': {
      metadataAmbiguous: true,
      trackNumber: '7',
      metadataFields: [
        { name: 'MOOD', value: 'calm' },
        { name: 'Year', value: '1999' },
      ],
    },
    '/songs/TK-2 - Ida Pell - Rain.cdg': {},
    '/songs/Somewhere - Else.mp4': {},
    '/songs/TK-3 - Ida Pell - Sun.mp4': { removedFromLibrary: true },
    [`/songs/TK-4 - Ida Pell - ${'x'.repeat(501)}.mp4`]: {},
  });
  // No template is saved yet, so there is nothing to read the names by.
  expect(await preview(null)).toEqual([]);
  await expect(preview({ metadataTemplates: ['{Artist}'], metadataFormat: 'filename' })).rejects.toThrow(
    'Each template must include {title} or {trackName}.',
  );
  // Only the first of the five songs gives a proposal. 'Somewhere - Else', for one, has two parts
  // where the template asks for three.
  saveTemplates('{DJ Code} - {Artist} - {Title}');
  expect(await preview(null)).toMatchObject([
    { filename: 'TK-1 - Ida Pell - Fog.mp4', title: 'Fog', oldTitle: 'Track' },
  ]);

  saveTemplates('{Mood} - {Artist} - {Title}');
  const [row] = await preview(null);
  // The song's 'MOOD' is found by the template's 'Mood', so its old value shows up as what was
  // before.
  expect(row?.fields).toEqual([
    { name: 'Artist', before: '', after: 'Ida Pell' },
    { name: 'Title', before: 'Track', after: 'Fog' },
    { name: 'Mood', before: 'calm', after: 'TK-1' },
  ]);
  // Only id and token go back. The new values are worked out again instead of being taken from the
  // window.
  const applied = await ask(filenameMetadata.applyFilenameMetadata, [{ id: row?.id, token: row?.token }]);
  expect(applied).toEqual({ updated: 1, failedIds: [] });
  // What follows is read after a restart, so it must have been saved and not just held in memory.
  trial.restart();
  expect(validState(trial.state, true)).toBe(true);
  // 'Mood' takes the place of 'MOOD' instead of standing beside it. The year and the track number,
  // which the name doesn't tell, stay.
  expect(trial.state.versions[0]).toMatchObject({
    ...{ title: 'Fog', artist: 'Ida Pell', trackNumber: '7', metadataAmbiguous: false },
    metadataFields: [
      { name: 'Mood', value: 'TK-1' },
      { name: 'Year', value: '1999' },
    ],
  });
  // The song now says what its name says, so it is no longer listed without a draft. The same
  // template as a draft still lists it, as unchanged and with its fields.
  expect(await preview(null)).toEqual([]);
  const draft = { metadataTemplates: ['{Mood} - {Artist} - {Title}'], metadataFormat: 'filename' } as const;
  expect(await preview(draft)).toMatchObject([
    { changed: false, fields: [{ name: 'Artist' }, { name: 'Title' }, {}, {}] },
  ]);
});

test('of many songs only those fail that are no longer what the host has seen', async () => {
  // More than one part of 500: the preview has to come back for the last 120.
  const names = Array.from({ length: 620 }, (_, index) => `/songs/Ida Pell - Song ${index}.mp4`);
  fillLibrary(Object.fromEntries(names.map((name) => [name, {}])));
  saveTemplates('{Artist} - {Title}');
  const rows = await preview(null);
  expect(rows.map(({ id }) => id)).toEqual(names);
  const apply = (from: number, count: number) =>
    ask(
      filenameMetadata.applyFilenameMetadata,
      rows.slice(from, from + count).map(({ id, token }) => ({ id, token })),
    );
  const change = (id: string, patch: Partial<LibraryVersion>) => {
    const song = byId.find(trial.state.versions, id) ?? expect.fail();
    trial.state = { ...trial.state, versions: byId.replace(trial.state.versions, [{ ...song, ...patch }]) };
  };
  // The file name says nothing of the rating. The token covers the whole song, though, so the row
  // seen before no longer holds.
  change(names[3] ?? '', { rating: 'explicit' });
  // Not awaited yet: the change to song 5 has to fall into the time when the names are read.
  const applying = apply(0, 200);
  // Also while the names are being read again.
  change(names[5] ?? '', { title: 'By hand' });
  // Song 3 fails by its token and song 5 because it changed during the reading, which leaves 198
  // of 200.
  expect(await applying).toEqual({ updated: 198, failedIds: [names[3], names[5]] });
  expect(trial.state.versions.slice(3, 7).map(({ title }) => title)).toEqual(['Track', 'Song 4', 'By hand', 'Song 6']);

  const { revision } = trial.state;
  // Here the templates change while the names are read, so all ten fail although no song was
  // touched.
  const late = apply(200, 10);
  saveTemplates('{Title} - {Artist}');
  expect(await late).toMatchObject({ updated: 0 });
  // This time the names are read by the new templates from the start, and the tokens, made with
  // the old ones, don't match.
  expect(await apply(210, 10)).toMatchObject({ updated: 0 });
  // When nothing is applied, nothing is saved, and the revision stays.
  expect(trial.state.revision).toBe(revision);
});

// Each case breaks one rule: 201 is one above the limit, and the last token has capital letters.
test.each([
  ['nothing', []],
  ['too many', Array.from({ length: 201 }, (_, index) => ({ id: `${index}`, token: '0'.repeat(64) }))],
  ['a song twice', Array.from({ length: 2 }, () => ({ id: 'a', token: '0'.repeat(64) }))],
  ['a token of another kind', [{ id: 'a', token: 'A'.repeat(64) }]],
])('a selection of %s is refused', async (_, selected) => {
  await expect(ask(filenameMetadata.applyFilenameMetadata, selected)).rejects.toThrow(
    'Invalid filename metadata selection.',
  );
});

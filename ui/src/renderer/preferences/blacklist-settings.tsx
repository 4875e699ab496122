/*
 * Edits two blacklists in the preferences draft, one of artists and one of songs. Typed text stays
 * in local state until a button or Enter adds it; then the parser from the domain checks the
 * extended list and the result goes into the draft. Removing filters the list by the id that was
 * given to the entry. Both halves share the same path for adding and for showing what went wrong.
 */
import { type KeyboardEvent, useState } from 'react';
import type { Settings } from '../../../../src/domain/settings/settings.ts';
import {
  MAX_BLACKLIST_TEXT,
  parseArtistBlacklist,
  parseSongBlacklist,
  type SongBlacklistEntry,
} from '../../../../src/domain/songs/blacklist.ts';
import { Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { BlacklistEntries } from './blacklist-entries.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow, FieldRow } from './rows.tsx';

const ADD_SONG = 'Choose “Blacklist Song”';

/** What nobody may find or sing here, whichever source has it. */
export function BlacklistSettings() {
  const { draft, change } = usePreferences();
  const { artistBlacklist, songBlacklist } = draft;
  const [artist, setArtist] = useState('');
  const [songArtist, setSongArtist] = useState('');
  const [songTitle, setSongTitle] = useState('');
  // One text for each half, shown under its own button; empty means no problem.
  const [problem, setProblem] = useState({ artist: '', song: '' });

  // A song needs a title, while its artist may stay blank. This decides both the button and the
  // hint about what is still to be done.
  const hasTitle = songTitle.trim() !== '';

  // The order matters: parse runs before change is called, so if it throws, the draft is untouched
  // and the typed text stays in the field to be corrected. The fields are cleared only after the
  // change went through.
  const add = (what: 'artist' | 'song', parse: () => Partial<Settings>, clear: () => void) => {
    try {
      change(parse());
      clear();
      setProblem({ artist: '', song: '' });
    } catch (error) {
      const text = (error instanceof Error && error.message) || `Could not add this ${what}.`;
      // The computed key comes last and overrides one of the two empty texts, so a new problem
      // with a song also takes away an old one about an artist.
      setProblem({ artist: '', song: '', [what]: text });
    }
  };
  // The parser gets the whole list with the new name at its end, not the name alone, and what it
  // returns replaces the list.
  const addArtist = () =>
    add(
      'artist',
      () => ({ artistBlacklist: parseArtistBlacklist([...artistBlacklist, artist]) }),
      () => setArtist(''),
    );
  // Works as for an artist, but two fields make up one entry, and both are cleared together.
  const addSong = () =>
    add(
      'song',
      () => ({ songBlacklist: parseSongBlacklist([...songBlacklist, { artist: songArtist, title: songTitle }]) }),
      () => {
        setSongArtist('');
        setSongTitle('');
      },
    );
  return (
    <>
      <FieldRow
        label="Artist to blacklist"
        help={[
          'Artist blacklist help',
          'Hide this artist from all search sources and shows on this host. Enter the complete artist name. Matching ignores case and typographic spacing.',
        ]}
        dir="auto"
        maxLength={MAX_BLACKLIST_TEXT}
        value={artist}
        awaits={artist.trim() === '' ? null : 'Choose “Blacklist Artist”'}
        onChange={(event) => setArtist(event.target.value)}
        onKeyDown={(event) => addByEnter(event, artist, addArtist)}
      />
      <ButtonRow>
        <SteadyButton disabled={artist.trim() === ''} onClick={addArtist}>
          Blacklist Artist
        </SteadyButton>
      </ButtonRow>
      <Problem>{problem.artist}</Problem>
      <BlacklistEntries
        label="Blacklisted artists"
        empty="No artists blacklisted."
        removing="Remove artist blacklist"
        entries={artistBlacklist.map((name) => ({ id: name, name }))}
        onRemove={({ id }) => change({ artistBlacklist: artistBlacklist.filter((name) => name !== id) })}
      />
      <FieldRow
        label="Song Artist"
        help={[
          'Blacklisted song artist help',
          'Enter the complete artist name. Leave it blank to match only songs with an unknown artist.',
        ]}
        dir="auto"
        maxLength={MAX_BLACKLIST_TEXT}
        value={songArtist}
        awaits={songArtist.trim() === '' ? null : hasTitle ? ADD_SONG : 'Enter the song title'}
        onChange={(event) => setSongArtist(event.target.value)}
        onKeyDown={(event) => addByEnter(event, songTitle, addSong)}
      />
      <FieldRow
        label="Song Title"
        help={[
          'Song blacklist help',
          'Enter the complete song title. The rule hides every recording with this artist and title across sources and shows on this host.',
        ]}
        dir="auto"
        maxLength={MAX_BLACKLIST_TEXT}
        value={songTitle}
        awaits={hasTitle ? ADD_SONG : null}
        onChange={(event) => setSongTitle(event.target.value)}
        onKeyDown={(event) => addByEnter(event, songTitle, addSong)}
      />
      <ButtonRow>
        <SteadyButton disabled={!hasTitle} onClick={addSong}>
          Blacklist Song
        </SteadyButton>
      </ButtonRow>
      <Problem>{problem.song}</Problem>
      <BlacklistEntries
        label="Blacklisted songs"
        empty="No songs blacklisted."
        removing="Remove song blacklist"
        entries={songBlacklist.map((song) => ({ id: songId(song), name: songName(song) }))}
        onRemove={({ id }) => change({ songBlacklist: songBlacklist.filter((song) => songId(song) !== id) })}
      />
    </>
  );
}

/**
 * Serves as the row's id and finds the song again on removal. The line break keeps the parts
 * apart: “A B” with “C” and “A” with “B C” would be the same text if joined by a space.
 */
const songId = ({ artist, title }: SongBlacklistEntry) => `${artist}\n${title}`;
/**
 * A blank artist is shown as “Unknown Artist — Title”; the stored entry keeps it blank.
 */
const songName = ({ artist, title }: SongBlacklistEntry) => `${artist || 'Unknown Artist'} — ${title}`;

/** Otherwise Enter saves all preferences, without what has just been typed. */
function addByEnter(event: KeyboardEvent, text: string, add: () => void) {
  // While an input method is composing, Enter confirms the characters and must not add anything.
  // With blank text the key is left to its usual effect. The song artist field passes the title as
  // text, so Enter there adds only once a title is typed.
  if (event.key !== 'Enter' || event.nativeEvent.isComposing || text.trim() === '') return;
  event.preventDefault();
  add();
}

/*
 * Lets the host write down a song request and send it over the bridge. The fields share one state
 * object, which is cleared as soon as the form is sent and put back if the request isn't saved and
 * nothing has been typed since.
 */
import { useState } from 'react';
import { TextField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Summary } from '../../components/summary.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import styles from './missing-song-form.module.css';

/**
 * Compared by identity in `save`, so clearing must use this very object and not an equal copy.
 */
const EMPTY = { singer: '', title: '', artist: '' };

/** Notes down a song that a guest wanted and the library hasn't. */
export function MissingSongForm() {
  const { bridge, runAction } = useHost();
  const busy = useHostState(isBusy);
  const [song, setSong] = useState(EMPTY);
  const isIncomplete = song.singer.trim() === '' || song.title.trim() === '';
  const save = async () => {
    // The next one may be typed at once. What was refused comes back.
    setSong(EMPTY);
    // Stays false unless a reply says ok, so a refusal and a missing reply are treated alike.
    let isSaved = false;
    await runAction(async () => {
      const reply = await bridge.addMissingSongRequest(song);
      isSaved = reply.ok;
      return reply;
    }, 'Missing-song request saved.');
    // `song` is still the one that was sent, as this closure was made before the clearing. Any
    // typing since then has made a new object, and that entry wins over the refused one.
    if (!isSaved) setSong((next) => (next === EMPTY ? song : next));
  };
  const field = (name: keyof typeof EMPTY, maxLength: number) => ({
    maxLength,
    value: song[name],
    autoComplete: 'off',
    onChange: (event: { readonly target: HTMLInputElement }) => setSong({ ...song, [name]: event.target.value }),
  });
  return (
    <details className={styles.more}>
      <Summary>Request a missing song</Summary>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          // `required` accepts a name made of spaces; the trimmed check doesn't.
          if (!busy && !isIncomplete) void save();
        }}
      >
        <TextField label="Singer name" required {...field('singer', 100)} />
        <TextField label="Song title" required {...field('title', 200)} />
        <TextField label="Artist (optional)" {...field('artist', 200)} />
        <SteadyButton type="submit" disabled={busy || isIncomplete}>
          Save missing-song request
        </SteadyButton>
      </form>
    </details>
  );
}

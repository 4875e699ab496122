/*
 * Draws a form that adds one YouTube video to the library from a link, a title and an optional
 * artist. Three states hold the fields; submit hands them to addVideo through useAction, which
 * supplies the busy flag and the message shown below the form.
 */
import { type SubmitEvent, useState } from 'react';
import { TextField } from '../../components/field.tsx';
import { Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { addVideo } from './add-video.ts';
import styles from './sources-view.module.css';

/** For a video that no search finds. */
export function YouTubeImporter() {
  const host = useHost();
  const { busy, message, run } = useAction();
  const [url, setUrl] = useState('');
  const [title, setTitle] = useState('');
  const [artist, setArtist] = useState('');
  // The artist may stay empty, but a link or title of nothing but spaces counts as missing.
  const cannotAdd = busy || url.trim() === '' || title.trim() === '';
  const submit = (event: SubmitEvent) => {
    event.preventDefault();
    // Checked here as well as on the button, so that no submit event starts a second run while one
    // is busy. The values go on as typed, untrimmed, and the fields keep them afterwards.
    if (!cannotAdd) void run(() => addVideo(host, { url, title, artist }), '');
  };
  return (
    <section aria-label="Custom YouTube Video Importer">
      <h3>Custom YouTube Video Importer</h3>
      <p className={styles.note}>
        Save an exact YouTube link to Song Library, then queue it or choose Download Video. Adding a link does not start
        playback.
      </p>
      <form className={styles.ask} onSubmit={submit}>
        <TextField
          label="YouTube video link"
          maxLength={2048}
          value={url}
          readOnly={busy}
          onChange={(event) => setUrl(event.target.value)}
        />
        <TextField
          label="Song title"
          aria-label="YouTube song title"
          dir="auto"
          maxLength={500}
          value={title}
          readOnly={busy}
          onChange={(event) => setTitle(event.target.value)}
        />
        <TextField
          label="Artist"
          aria-label="YouTube artist"
          dir="auto"
          maxLength={500}
          value={artist}
          readOnly={busy}
          onChange={(event) => setArtist(event.target.value)}
        />
        <SteadyButton type="submit" disabled={cannotAdd}>
          Add YouTube to Library
        </SteadyButton>
      </form>
      <div className={styles.outcome}>
        <Problem>{message}</Problem>
      </div>
    </section>
  );
}

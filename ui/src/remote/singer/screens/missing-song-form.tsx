/*
 * Lets the guest name a song that he couldn't find and sends title and artist to the host through
 * the client.
 */
import { type SubmitEvent, useState } from 'react';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';

interface MissingSongFormProps {
  readonly client: SingerClient;
  readonly isBlocked: boolean;
}

/**
 * Both texts stay in the fields after sending, since nothing here clears them. A blocked button
 * also stops a submission by Enter, because the browser sends that through the button's click.
 */
export function MissingSongForm({ client, isBlocked }: MissingSongFormProps) {
  const [title, setTitle] = useState('');
  const [artist, setArtist] = useState('');
  const send = (event: SubmitEvent) => {
    event.preventDefault();
    // An artist left out arrives as an empty string, not as undefined; the browser asks for the
    // title before this runs.
    void client.requestMissing(title, artist);
  };
  return (
    <form className="region missing" onSubmit={send}>
      <h2>Can't find your song?</h2>
      <p>Send a request to the host. It will not be added to the singer rotation automatically.</p>
      <label className="field">
        Song title
        <input maxLength={200} required value={title} onChange={({ currentTarget }) => setTitle(currentTarget.value)} />
      </label>
      <label className="field">
        Artist (optional)
        <input maxLength={200} value={artist} onChange={({ currentTarget }) => setArtist(currentTarget.value)} />
      </label>
      <PressButton type="submit" blocked={isBlocked}>
        Send to host
      </PressButton>
    </form>
  );
}

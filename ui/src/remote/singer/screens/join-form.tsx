/*
 * Asks for the guest's name and hands it to the client to join; the caller decides through
 * `isRetry` how the button is worded.
 */
import { type SubmitEvent, useState } from 'react';
import type { SingerClient } from '../room/singer-client.ts';
import { PressButton } from './press-button.tsx';

interface JoinFormProps {
  readonly client: SingerClient;
  readonly isBusy: boolean;
  readonly isRetry: boolean;
}

/**
 * While busy, the blocked button cancels its own click. Enter in the name field submits through
 * that same button, so it is held back too.
 */
export function JoinForm({ client, isBusy, isRetry }: JoinFormProps) {
  const [name, setName] = useState('');
  const join = (event: SubmitEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew, and access lasts
    // only for the open page.
    event.preventDefault();
    void client.join(name);
  };
  return (
    <form className="join" onSubmit={join}>
      <label className="field">
        Your name
        <input
          autoComplete="nickname"
          maxLength={100}
          required
          value={name}
          onChange={({ currentTarget }) => setName(currentTarget.value)}
        />
      </label>
      <PressButton type="submit" className="primary" blocked={isBusy}>
        {isRetry ? 'Retry joining' : 'Join the show'}
      </PressButton>
      <p>Your access lasts only for this open page. Ask the host for a new link if you close it.</p>
    </form>
  );
}

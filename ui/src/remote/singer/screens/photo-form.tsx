/*
 * Lets the guest choose a picture, has it made small enough and sends it through the client. A
 * failure on the way is shown below the button, and the chosen file stays for another try.
 */
import { type SubmitEvent, useState } from 'react';
import { Refusal } from '../../../../../src/shared/refusal.ts';
import { Icon } from '../../../components/icon.tsx';
import type { SingerClient } from '../room/singer-client.ts';
import { prepareGuestPhoto } from './prepare-photo.ts';
import { PressButton } from './press-button.tsx';

interface PhotoFormProps {
  readonly client: SingerClient;
  readonly isBlocked: boolean;
}

export function PhotoForm({ client, isBlocked }: PhotoFormProps) {
  const [file, setFile] = useState<File | null>(null);
  const [isPreparing, setPreparing] = useState(false);
  const [failure, setFailure] = useState('');

  const send = async (event: SubmitEvent) => {
    event.preventDefault();
    // The button is only marked as blocked during the work, so the handler checks again for itself
    // before it starts a second photo.
    if (!file || isPreparing) return;
    setFailure('');
    setPreparing(true);
    try {
      // The state of preparing lasts until the sending is over, too, for both are awaited here.
      await client.sendPhoto(await prepareGuestPhoto(file));
    } catch (error) {
      // A `Refusal` carries a sentence meant for the guest; any other error gets a general one.
      setFailure(error instanceof Refusal ? error.message : 'Could not prepare the photo.');
    }
    // Reached after a failure as well, since the catch doesn't throw again; otherwise the form
    // would stay blocked.
    setPreparing(false);
  };

  return (
    <form className="region photo" onSubmit={send}>
      <h2>Share a photo</h2>
      <div>
        <label className="file">
          <Icon name="photo" />
          <span>{file?.name ?? 'JPEG or PNG'}</span>
          <input
            type="file"
            accept="image/jpeg,image/png"
            aria-label="JPEG or PNG"
            onChange={({ currentTarget }) => setFile(currentTarget.files?.[0] ?? null)}
          />
        </label>
        <PressButton type="submit" disabled={!file} blocked={isPreparing || isBlocked}>
          {isPreparing ? 'Preparing photo…' : 'Send to singer display'}
        </PressButton>
      </div>
      {failure && (
        <p className="bad" role="alert">
          {failure}
        </p>
      )}
    </form>
  );
}

/*
 * Asks who sings a song and adds it to the queue as a request. The singer is picked from the list,
 * typed in, or named in an extra field that the last entry of the list opens. On submit the choice
 * goes to submitAddToQueue, and the dialog closes only once that has succeeded. After a failure it
 * stays open with the reason, ready for another try.
 */
import { useState } from 'react';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { isVisibleName } from '../../../../src/domain/show/singer-name.ts';
import type { Entry } from '../../components/combo-field.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { TextField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { nobodyCalled, PartnerField, SingerField, usePerformers } from './singer-fields.tsx';
import { submitAddToQueue } from './submit-request.ts';

const NEW_SINGER = { id: 'new singer', text: 'Add a new singer…' };

/** Makes a song into a request. */
export function AddToQueueDialog({ song, close }: OpenDialog<'addToQueue'>) {
  const host = useHost();
  const version = useHostState(({ show }) => show && byId.find(show.versions, song.id));
  // The singers as they were when the dialog opened. The initializer runs once, so somebody added
  // meanwhile isn't among them; the list goes along with a new name.
  const [seen] = useState(() => host.state.current.show?.singers ?? []);
  const performers = usePerformers(null, null);
  const { singer, partner, singerField } = performers;
  const [newName, setNewName] = useState('');
  const { busy: submitting, message: problem, run } = useAction();
  // A new singer's name comes from the extra field if that entry is chosen, otherwise from the
  // text of the singer field.
  const isNew = singerField.value.id === NEW_SINGER.id;
  const name = isNew ? newName : singerField.value.text;
  const chooseSinger = (value: Entry) => {
    singerField.onChange(value);
    // Behind the open list nobody would see it come back.
    if (value.id !== NEW_SINGER.id) setNewName('');
  };

  // Prefers the version now in the show, so a title changed meanwhile is shown. The song handed in
  // serves when the show no longer has it.
  const { title, artist, isDuet } = version ?? song;
  const cannotSubmit = submitting || (isNew && !isVisibleName(name));
  const add = () => {
    if (cannotSubmit) return;
    // A partner who can't be found stops the request before anything is sent. An empty id goes out
    // as null, for nobody.
    const submit = async () => {
      if (!partner) throw nobodyCalled(performers.partnerField.value);
      await submitAddToQueue(host, {
        song,
        choice: singer ? { singerId: singer.id || null } : { newSingerName: name.trim(), seen },
        partnerId: partner.id || null,
        // A second try takes the singer whom the first one added.
        singerCreated(id) {
          // From here on singer is set, so another try sends singerId instead of newSingerName and
          // doesn't create the same person twice.
          performers.setSinger({ id, text: name });
          setNewName('');
        },
      });
      close();
    };
    // Once the dialog is closed the message has to name the song itself: "Could not add “Kettle
    // Song”: …". In the open dialog, "request" is enough.
    void run(submit, '', (reason, isClosed) => `Could not add ${isClosed ? `“${title}”` : 'request'}: ${reason}`);
  };
  return (
    <Dialog
      title="Add to Queue"
      subject={
        <>
          <strong dir="auto">{title}</strong>
          {artist && <> · {<bdi>{artist}</bdi>}</>}
        </>
      }
      onCancel={submitting ? null : close}
      onSubmit={add}
    >
      <SingerField
        {...singerField}
        onChange={chooseSinger}
        disabled={submitting}
        lastEntry={NEW_SINGER}
        unknown="New singer"
      >
        {isNew && (
          <TextField
            autoFocus
            required
            label="New singer name"
            maxLength={100}
            autoComplete="off"
            value={newName}
            disabled={submitting}
            onChange={(event) => setNewName(event.target.value)}
          />
        )}
      </SingerField>
      {isDuet && <PartnerField {...performers.partnerField} disabled={submitting || singer?.id === ''} />}
      <DialogButtons problem={problem}>
        <SteadyButton disabled={submitting} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={cannotSubmit}>
          Add to Queue
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}

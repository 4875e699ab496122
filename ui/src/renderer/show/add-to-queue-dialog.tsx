import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { isVisibleName } from '../../../../src/domain/show/singer-name.ts';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { TextField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { singerCalled } from './singer-called.ts';
import { PartnerField, partnerBeside, presentSingers, SingerField, useTypedName } from './singer-fields.tsx';
import { submitAddToQueue } from './submit-request.ts';

const NEW_SINGER = 'new singer';

/** Makes a song into a request. */
export function AddToQueueDialog({ song, close }: OpenDialog<'addToQueue'>) {
  const host = useHost();
  const version = useHostState(({ show }) => show && byId.find(show.versions, song.id));
  const singers = useHostState(presentSingers);
  const [seen] = useState(() => host.state.current.show?.singers ?? []);
  const [singerId, setSingerId] = useState('');
  const [partnerId, setPartnerId] = useState('');
  const [newName, setNewName] = useState('');
  const { busy: submitting, message: problem, run } = useAction();
  const isNew = singerId === NEW_SINGER;
  // Typed into the list of singers, and not chosen from it.
  const [isTyped, setIsTyped] = useState(false);
  const list = useRef<HTMLSelectElement>(null);
  const nameField = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!isNew || isTyped) return;
    // The list of singers takes the focus back when it closes.
    const frame = requestAnimationFrame(() => nameField.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [isNew, isTyped]);

  const chooseSinger = (id: string) => {
    setSingerId(id);
    setPartnerId(partnerBeside(id, partnerId));
    setIsTyped(false);
  };
  const { type, keys } = useTypedName(singers, singerId, (singer, typed) => {
    if (singer || typed === '') {
      chooseSinger(singer?.id ?? '');
      return;
    }
    // The next letter is for the field.
    flushSync(() => {
      chooseSinger(NEW_SINGER);
      setIsTyped(true);
      setNewName(typed);
    });
    nameField.current?.focus();
  });
  const changeName = ({ target, timeStamp, nativeEvent }: ChangeEvent<HTMLInputElement>) => {
    const name = target.value;
    setNewName(name);
    // After a slip of the hand it may be somebody of the list again. While several keys make a letter, the field has to stay.
    const isWhole = !(nativeEvent instanceof InputEvent && nativeEvent.isComposing);
    if (!isTyped || !isWhole || !singerCalled(singers, name)) return;
    list.current?.focus();
    type(name, timeStamp);
  };
  const { title, artist, isDuet } = version ?? song;
  const cannotSubmit = submitting || (isNew && !isVisibleName(newName));
  const add = () => {
    if (cannotSubmit) return;
    const submit = async () => {
      await submitAddToQueue(host, {
        song,
        choice: isNew ? { newSingerName: newName.trim(), seen } : { singerId: singerId || null },
        partnerId: partnerId || null,
        // A second try takes the singer whom the first one added.
        singerCreated(id) {
          setSingerId(id);
          setNewName('');
        },
      });
      close();
    };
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
        ref={list}
        singers={singers}
        singerId={singerId}
        disabled={submitting}
        onChange={chooseSinger}
        keys={keys}
      >
        <option value={NEW_SINGER}>Add a new singer…</option>
      </SingerField>
      {isNew && (
        <TextField
          ref={nameField}
          required
          label="New singer name"
          maxLength={100}
          autoComplete="off"
          value={newName}
          disabled={submitting}
          onChange={changeName}
        />
      )}
      {isDuet && (
        <PartnerField
          singers={singers}
          singerId={singerId}
          partnerId={partnerId}
          disabled={submitting}
          onChange={setPartnerId}
        />
      )}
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

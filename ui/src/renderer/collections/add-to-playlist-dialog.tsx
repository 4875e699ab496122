/*
 * Shows a dialog that adds one song to a playlist chosen from a list. The song is looked up once,
 * when the dialog opens, while playlists and singers follow the host's state. Submitting goes
 * through `run`, which supplies the busy flag and the problem text, and `changePlaylists`, which
 * does the saving; the dialog closes only after that succeeds. While saving it can't be cancelled.
 */
import { useState } from 'react';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { SelectField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { presentSingers } from '../show/singer-fields.tsx';
import { changePlaylists } from './change-playlists.ts';

export function AddToPlaylistDialog({ versionId, close }: OpenDialog<'addToPlaylist'>) {
  const host = useHost();
  // As it was when the host asked for it: another show may be loaded meanwhile.
  const [version] = useState(() => {
    const { show } = host.state.current;
    return show && byId.find(show.versions, versionId);
  });
  const playlists = useHostState(({ collections }) => collections.playlists);
  const singers = useHostState(presentSingers);
  const [chosenId, setChosenId] = useState('');
  const { busy: saving, message: problem, run } = useAction();
  // Until something is chosen, or when the chosen playlist has gone, the first one counts: with ''
  // and playlists a and b this is a. Without playlists it is undefined, which disables the button
  // and makes `add` return early.
  const playlistId = (playlists.find(({ id }) => id === chosenId) ?? playlists[0])?.id;
  // Has to stay below the hooks, since React needs the same hooks called on every render.
  if (!version) return null;

  const { title, artist } = version;
  const add = () => {
    if (saving || !playlistId) return;
    // A refused change comes back as false and not as an error. Throwing here keeps `close` from
    // running and lets `run` report the failure.
    const addSong = async () => {
      const isAdded = await changePlaylists(host, { type: 'add', playlistId, versionId });
      if (!isAdded) throw new Error('Could not add the song.');
      close();
    };
    // With `isClosed` the message names the song itself; otherwise the reason is enough, as the
    // dialog still shows the title.
    void run(addSong, '', (reason, isClosed) => (isClosed ? `Could not add “${title}” to the playlist.` : reason));
  };
  return (
    <Dialog
      title="Add to Playlist"
      subject={
        <>
          <strong dir="auto">{title}</strong>
          {artist && <> · {<bdi>{artist}</bdi>}</>}
        </>
      }
      onCancel={saving ? null : close}
      onSubmit={add}
    >
      {playlists.length === 0 ? (
        <p>Create a singer playlist in Playlists first.</p>
      ) : (
        <SelectField
          autoFocus
          label="Playlist"
          value={playlistId}
          disabled={saving}
          onChange={(event) => setChosenId(event.target.value)}
        >
          {playlists.map(({ id, name, singerId }) => (
            <option key={id} value={id}>
              {singerId === null ? name : `${name} · ${byId.find(singers, singerId)?.name ?? 'Unknown singer'}`}
            </option>
          ))}
        </SelectField>
      )}
      <DialogButtons problem={problem}>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={saving || !playlistId}>
          Add Song
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}

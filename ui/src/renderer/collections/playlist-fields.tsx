/*
 * Supplies the name and singer inputs that the forms for making and importing playlists share.
 * Both fields hand plain values to their callers instead of events, and keep no state of their
 * own. The singers offered and the check of a chosen one both come from `presentSingers`, so a
 * form can't hold on to someone who is no longer on offer.
 */
import type { ComponentProps } from 'react';
import { SelectField, TextField } from '../../components/field.tsx';
import { useHostState } from '../host/host.ts';
import { presentSingers, singerOption } from '../show/singer-fields.tsx';

const MAX_PLAYLIST_NAME = 100;

interface PlaylistNameFieldProps extends Omit<ComponentProps<typeof TextField>, 'onChange'> {
  readonly value: string;
  readonly onChange: (name: string) => void;
}

/**
 * The rest is spread last, so a caller may override the length limit. `onChange` is taken out
 * first; left in the rest, it would replace the handler that unwraps the event.
 */
export function PlaylistNameField({ onChange, ...rest }: PlaylistNameFieldProps) {
  return (
    <TextField
      maxLength={MAX_PLAYLIST_NAME}
      autoComplete="off"
      onChange={(event) => onChange(event.target.value)}
      {...rest}
    />
  );
}

interface PlaylistSingerFieldProps extends Omit<ComponentProps<typeof SelectField>, 'label' | 'onChange'> {
  /** Empty: nobody yet. */
  readonly value: string;
  readonly onChange: (singerId: string) => void;
}

export function PlaylistSingerField({ onChange, ...rest }: PlaylistSingerFieldProps) {
  const singers = useHostState(presentSingers);
  return (
    <SelectField label="Singer" onChange={(event) => onChange(event.target.value)} {...rest}>
      <option value="">Choose a singer</option>
      {singers.map(singerOption)}
    </SelectField>
  );
}

/** Empty when the singer has left the show since the choice. */
export function usePresentSinger(chosenId: string): string {
  return useHostState((state) => (presentSingers(state).some(({ id }) => id === chosenId) ? chosenId : ''));
}

import { hasOnlyKeys, isRecord } from '../shared/record.ts';

/* What the host's computer and the controller in his hand tell each other. */

/** A request, as the host reads it. */
export interface ControllerItem {
  readonly id: string;
  readonly title: string;
  readonly artist: string;
  /** Who sings; empty: nobody is named. */
  readonly singer: string;
}

/** Of each list the controller gets the first ones. */
export const MOST_ITEMS = 50;

export interface ControllerShowView {
  readonly showId: string;
  readonly epoch: string;
  readonly revision: number;
  readonly playback: (ControllerItem & { readonly status: 'playing' | 'paused' }) | null;
  readonly upcoming: readonly ControllerItem[];
  /** Those that wait for the host's approval. */
  readonly pending: readonly ControllerItem[];
}

export type TransportAction = 'play-pause' | 'stop' | 'skip';
export type ModerationAction = 'approve' | 'decline';

/** It counts only for the show that the host saw when he pressed. */
export type ControllerCommand = Pick<ControllerShowView, 'showId' | 'epoch' | 'revision'> &
  ({ readonly action: TransportAction } | { readonly action: ModerationAction; readonly requestId: string });

/** "preparing": the song isn't ready yet. */
export type ControllerResult = 'applied' | 'preparing' | 'unavailable';

/** The refusal after which the controller looks again. */
export const SHOW_CHANGED = 'The show changed. Review the current state and try again.';

/** The refusal of a press while another one, or the same, is still carried out. */
export const IN_PROGRESS = 'A controller action is in progress.';

const ID = /^[\w:-]{1,160}$/;
const SHARED_KEYS = ['action', 'showId', 'epoch', 'revision'];

export function isControllerCommand(value: unknown): value is ControllerCommand {
  if (!isRecord(value)) return false;
  const { action, showId, epoch, revision, requestId } = value;
  if (!isId(showId) || !isId(epoch) || !Number.isSafeInteger(revision) || Number(revision) < 0) return false;
  switch (action) {
    case 'play-pause':
    case 'stop':
    case 'skip':
      return hasOnlyKeys(value, SHARED_KEYS);
    case 'approve':
    case 'decline':
      return isId(requestId) && hasOnlyKeys(value, [...SHARED_KEYS, 'requestId']);
    default:
      return false;
  }
}

const isId = (value: unknown) => typeof value === 'string' && ID.test(value);

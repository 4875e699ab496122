import type { Uses } from './services.ts';

/** Something goes on that the host must end himself before the application may start anew. */
export function isRestartBlocked({
  internetRoom,
  sessionFiles,
  underWay,
}: Uses<'internetRoom' | 'sessionFiles' | 'underWay'>): boolean {
  return sessionFiles.restoreBusy || underWay.has('sessionChoice', 'restart') || internetRoom.isHeld;
}

/** The application ends only to start again. */
export interface Restart {
  /** Of the next process, as `restartArguments` makes them; null: the update that is installed starts it. */
  readonly arguments: readonly string[] | null;
  /** Whether a downloaded update may be installed on the way. */
  readonly installsUpdate: boolean;
  /** Takes the place of the current show once all else has ended; null: the current one stays. */
  readonly restoredShow: RestoredShow | null;
  /** What the host reads when something could not be ended: the application is gone then, and stays away. */
  readonly failure: { readonly title: string; readonly text: string };
}

export interface RestoredShow {
  /** `closeCurrent` closes the current show. It tells the host itself of what goes wrong, and never fails. */
  install(closeCurrent: () => void): Promise<void>;
  discard(): Promise<void>;
}

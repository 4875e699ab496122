import type { LiveRecord } from '../../components/live-record.ts';
import type { HostState } from './host-state.ts';
import type { Notices } from './notices.ts';

const NOT_COMPLETED = 'The action could not be completed.';

/** What the main process answers to an action; nothing means that it worked. */
export type ActionReply =
  | { readonly ok: true; readonly notice?: string; readonly cancelled?: boolean }
  | { readonly ok: false; readonly error?: string; readonly preparing?: boolean; readonly passesAtMs?: number };

export interface ActionRunner {
  /** The window is busy until the operation has ended; its end becomes one notice. */
  // biome-ignore lint/suspicious/noConfusingVoidType: many channels answer with nothing.
  runAction(operation: () => Promise<ActionReply | void>, successText: string | null): Promise<void>;
  /** Busy likewise, but the caller tells the host how it ended. */
  whileBusy<Result>(operation: () => Promise<Result>): Promise<Result>;
}

export function createActionRunner(state: LiveRecord<HostState>, notices: Notices): ActionRunner {
  const whileBusy = async <Result>(operation: () => Promise<Result>) => {
    // Stop may run beside another action: counted, so that the first to end doesn't free the window.
    state.change({ actionsRunning: state.current.actionsRunning + 1 });
    try {
      return await operation();
    } finally {
      state.change({ actionsRunning: state.current.actionsRunning - 1 });
    }
  };
  return {
    whileBusy,
    runAction: (operation, successText) =>
      whileBusy(async () => {
        try {
          const reply = (await operation()) ?? { ok: true };
          if (!reply.ok) return notices.show(...refusalNotice(reply));
          if (reply.cancelled) return;
          notices.show(reply.notice ?? successText ?? '', successText === null ? 'info' : 'success');
        } catch (error) {
          notices.show(failureText(error), 'error');
        }
      }),
  };
}

/** Media that is still being prepared is no error: the host presses Play again later. */
export function refusalNotice(reply: ActionReply & { readonly ok: false }): Parameters<Notices['show']> {
  return [reply.error || NOT_COMPLETED, reply.preparing ? 'info' : 'error', reply.passesAtMs];
}

/** The sentence of a question that failed. */
export function failureText(error: unknown): string {
  return (error instanceof Error && error.message) || NOT_COMPLETED;
}

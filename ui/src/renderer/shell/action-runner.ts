import type { LiveRecord } from '../../components/live-record.ts';
import type { HostState } from './host-state.ts';
import type { Notices } from './notices.ts';

const NOT_COMPLETED = 'The action could not be completed.';

/** What the main process answers to an action; nothing means that it worked. */
export type ActionReply =
  | { readonly ok: true; readonly notice?: string; readonly cancelled?: boolean }
  | { readonly ok: false; readonly error?: string; readonly preparing?: boolean };

/** Runs what the host asked for and turns its end into one notice. The window is busy until then. */
export type RunAction = (
  // biome-ignore lint/suspicious/noConfusingVoidType: most channels answer with nothing.
  operation: () => Promise<ActionReply | void>,
  successText: string | null,
) => Promise<void>;

export function createActionRunner(state: LiveRecord<HostState>, notices: Notices): RunAction {
  return async (operation, successText) => {
    state.change({ actionsRunning: state.current.actionsRunning + 1 });
    try {
      const reply = (await operation()) ?? { ok: true };
      if (!reply.ok) notices.show(reply.error || NOT_COMPLETED, reply.preparing ? 'info' : 'error');
      else if (!reply.cancelled)
        notices.show(reply.notice ?? successText ?? '', successText === null ? 'info' : 'success');
    } catch (error) {
      notices.show(failureText(error), 'error');
    } finally {
      state.change({ actionsRunning: state.current.actionsRunning - 1 });
    }
  };
}

/** The sentence of a question that failed. */
export function failureText(error: unknown): string {
  return (error instanceof Error && error.message) || NOT_COMPLETED;
}

import type { LiveRecord } from '../../components/live-record.ts';
import type { NoticeTone } from '../../components/notice.tsx';
import type { HostState } from './host-state.ts';

const SHOWN_MS = 8000;

export interface Notices {
  /** One at a time: the next replaces it. An empty message hides it. It goes by itself at `goesAtMs`; infinite: never. */
  show(message: string, tone: NoticeTone, goesAtMs?: number): void;
  dismiss(): void;
  /** What went wrong out of the host's sight stays beside whatever is shown next, until he puts it away. */
  keep(problem: string): void;
  putAway(problem: string): void;
}

export function createNotices(state: LiveRecord<HostState>): Notices {
  let clearing: ReturnType<typeof setTimeout> | undefined;
  const dismiss = () => {
    clearTimeout(clearing);
    state.change({ notice: null });
  };
  const withoutKept = (problem: string) => state.current.keptProblems.filter((other) => other !== problem);
  return {
    dismiss,
    keep(problem) {
      if (state.current.notice?.message === problem) dismiss();
      state.change({ keptProblems: [problem, ...withoutKept(problem)] });
    },
    putAway: (problem) => state.change({ keptProblems: withoutKept(problem) }),
    show(message, tone, goesAtMs) {
      dismiss();
      if (message === '') return;
      state.change({ notice: { message, tone } });
      // An error stays until the host has seen it.
      if (goesAtMs !== undefined) {
        if (Number.isFinite(goesAtMs)) clearing = setTimeout(dismiss, goesAtMs - Date.now());
      } else if (tone !== 'error') clearing = setTimeout(dismiss, SHOWN_MS);
    },
  };
}

import type { FileDialogs, MessageBox } from '../../platform/dialogs.ts';
import type { Desktop } from '../../platform/platform.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import { type AnsweredQuestions, answeredQuestions } from '../window-channels.fixture.ts';
import type { HostEntrance } from '../windows/host-entrance.ts';

/** A real show and what its host window can ask for. */
export interface HostTrial extends RunningTrial, AnsweredQuestions {
  /** The file that the host chooses next; null: he gives up. */
  choose: (title: string) => string | null;
  /** The button that the host presses. */
  answer: (box: MessageBox) => number;
}

export function hostTrial(): HostTrial {
  const trial = runningTrial();
  const answer: FileDialogs['saveAs'] = async (_window, { title }) => host.choose(title);
  const files = { saveAs: answer, openFile: answer } as Partial<FileDialogs> as FileDialogs;
  const showMessage: Desktop['showMessage'] = async (_window, box) => host.answer(box);
  trial.parts.desktop = { files, showMessage } as Partial<Desktop> as Desktop;
  trial.parts.entrance = { whenReady: async () => trial.running.hostWindow } as Partial<HostEntrance> as HostEntrance;
  const host: HostTrial = {
    ...trial,
    ...answeredQuestions(),
    choose: () => null,
    answer: ({ cancel }) => cancel,
  };
  return host;
}

import type { FileAnswer, FileChoice, FolderRequest, NewFolderRequest } from '../../../src/shared/drawn-files.ts';
import { connection } from './connection.ts';

/** Longer than this, and the dialog says what it waits for. */
const noticedDelay = 200;

export interface FileQuestions {
  openFolder(request: Omit<FolderRequest, 'dialog'>): Promise<void>;
  choose(choice: Omit<FileChoice, 'dialog'>): Promise<void>;
  createFolder(request: Omit<NewFolderRequest, 'dialog'>): Promise<FileAnswer>;
  /** Answers that are still on their way no longer count. */
  end(): void;
}

/** What a file dialog asks the main process. Only the answer to the last question is taken. */
export function createFileQuestions(
  dialog: number,
  wait: (reason: string) => void,
  take: (answer: FileAnswer) => Promise<void>,
): FileQuestions {
  let last = 0;
  const ask = (kind: string, question: object) => connection.ask(kind, { dialog, ...question }) as Promise<FileAnswer>;
  const askAndTake = async (kind: string, question: object, reason: string) => {
    const number = ++last;
    const timer = setTimeout(wait, noticedDelay, reason);
    const answer = await ask(kind, question).finally(() => clearTimeout(timer));
    if (number === last) await take(answer);
  };
  return {
    openFolder: (request) => {
      const name = request.name ?? request.typed ?? request.folder;
      return askAndTake('files:open-folder', request, `Opening “${name}”…`);
    },
    choose: (choice) => askAndTake('files:choose', choice, 'Looking for it…'),
    createFolder: (request) => ask('files:new-folder', request),
    end() {
      last++;
    },
  };
}

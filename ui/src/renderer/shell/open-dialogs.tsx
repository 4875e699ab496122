import type { ReactNode } from 'react';
import { useHostState } from '../host.ts';
import { QuestionDialog } from './question-dialog.tsx';

/** Each dialog by its name in `dialogs.ts`, drawn while it is open. */
export function OpenDialogs(): ReactNode {
  const { question } = useHostState((state) => state.dialogs);
  return question && <QuestionDialog key={question.text} question={question} />;
}

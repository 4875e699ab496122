import { useHostState } from '../host.ts';
import { HostSetupDialog } from './host-setup-dialog.tsx';
import { QuestionDialog } from './question-dialog.tsx';

/** Each dialog by its name in `dialogs.ts`, drawn while it is open. The question comes last: it stands above the others. */
export function OpenDialogs() {
  const { hostSetup, question } = useHostState((state) => state.dialogs);
  return (
    <>
      {hostSetup && <HostSetupDialog />}
      {question && <QuestionDialog key={question.text} question={question} />}
    </>
  );
}

import { useHostState } from '../host.ts';
import { AddToQueueDialog } from '../show/add-to-queue-dialog.tsx';
import { EditRequestDialog } from '../show/edit-request-dialog.tsx';
import { HostSetupDialog } from './host-setup-dialog.tsx';
import { QuestionDialog } from './question-dialog.tsx';

/** Each dialog by its name in `dialogs.ts`, drawn while it is open. The question comes last: it stands above the others. */
export function OpenDialogs() {
  const { hostSetup, addToQueue, editRequest, question } = useHostState((state) => state.dialogs);
  return (
    <>
      {hostSetup && <HostSetupDialog />}
      {addToQueue && <AddToQueueDialog {...addToQueue} />}
      {editRequest && <EditRequestDialog {...editRequest} />}
      {question && <QuestionDialog key={question.text} question={question} />}
    </>
  );
}

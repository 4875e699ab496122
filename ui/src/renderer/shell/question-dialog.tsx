/*
 * Asks for a yes or no and passes it to the question's own callback. Closing is left to that
 * callback; the focus starts on Cancel.
 */
import { Button } from '../../components/button.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import type { Question } from '../host/dialogs.ts';

/** Its first sentence is the title. */
export function QuestionDialog({ question: { text, action, answer } }: { readonly question: Question }) {
  // “Remove it? It is gone.” has the mark at 9, so the end is 10 and the detail starts at 11.
  // Without a mark and a space, -1 + 1 gives 0 and the whole text is the title.
  const end = text.indexOf('? ') + 1;
  const [title, detail] = end === 0 ? [text, ''] : [text.slice(0, end), text.slice(end + 1)];
  return (
    <Dialog title={title} subject={detail} onCancel={() => answer(false)} onSubmit={() => answer(true)}>
      <DialogButtons>
        <Button autoFocus onClick={() => answer(false)}>
          Cancel
        </Button>
        <Button type="submit" tone="primary">
          {action}
        </Button>
      </DialogButtons>
    </Dialog>
  );
}

/*
 * Changes the singer, partner or song of a request that is already queued. The outer component
 * fixes the request once, and the form starts its fields from it. Saving sends a single
 * editRequest command with all three values; the dialog closes if it is accepted and otherwise
 * shows why not. Searching for another song holds saving back until a track is chosen or the
 * search is cleared.
 */
import { useState } from 'react';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { NO_ENTRY } from '../../components/combo-field.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { allowedLibrary } from './queue.ts';
import { nobodyCalled, PartnerField, SingerField, usePerformers } from './singer-fields.tsx';
import { SongChoice } from './song-choice.tsx';

export function EditRequestDialog({ requestId, close }: OpenDialog<'editRequest'>) {
  const { state } = useHost();
  // As it was when the host asked for it: what happens to it meanwhile is refused on saving.
  const [request] = useState(() => {
    // Null without a show, undefined if the request is already gone. In both cases the dialog
    // draws nothing.
    const { show } = state.current;
    return show && byId.find(show.requests, requestId);
  });
  return request && <RequestForm request={request} close={close} />;
}

interface RequestFormProps {
  readonly request: QueueRequest;
  readonly close: () => void;
}

/**
 * Apart from the dialog above, so that its state can start from a request that is known to exist.
 */
function RequestForm({ request, close }: RequestFormProps) {
  const { bridge, notices } = useHost();
  const versions = useHostState(allowedLibrary);
  const performers = usePerformers(request.singerId, request.coSingerId ?? null);
  const { singer, partner } = performers;
  const [versionId, setVersionId] = useState(request.versionId);
  /** Without a new choice the old song would be saved, which is hardly what he wants after a search. */
  const [search, setSearch] = useState<'over' | 'open' | 'refused'>('over');
  const { busy: saving, message: problem, run } = useAction();
  // Looked up among the allowed versions only. If the request's song isn't one of them, nothing
  // can be saved until another is chosen.
  const version = byId.find(versions, versionId);
  const cannotSave = saving || !version;

  const save = () => {
    if (cannotSave) return;
    // The refusal shows its message in place of any other problem, until the search next reports
    // that it is open or over.
    if (search !== 'over') return setSearch('refused');
    // Both fields must stand for somebody, or for nobody by choice, before the command is sent.
    // Text that matches no singer leaves null here and is refused by name.
    const edit = async () => {
      if (!singer) throw nobodyCalled(performers.singerField.value);
      if (!partner) throw nobodyCalled(performers.partnerField.value);
      const reply = await bridge.command({
        type: 'editRequest',
        requestId: request.id,
        singerId: singer.id || null,
        versionId,
        coSingerId: partner.id || null,
      });
      // A refusal comes back as a reply, not as an exception. Throwing lets run report it the same
      // way as a failed call.
      if (!reply.ok) throw new Error(reply.error || 'The request could not be updated.');
      notices.show('Queued request updated.', 'success');
      close();
    };
    // Added only if the dialog is closed by the time the message comes, when the title is no
    // longer in view.
    const about = ` for “${version.title}”`;
    void run(edit, '', (reason, isClosed) => `Could not update request${isClosed ? about : ''}: ${reason}`);
  };
  return (
    <Dialog title="Edit Queued Request" onCancel={saving ? null : close} onSubmit={save}>
      <SingerField {...performers.singerField} disabled={saving} />
      {version?.isDuet && <PartnerField {...performers.partnerField} disabled={saving || singer?.id === ''} />}
      <SongChoice
        versions={versions}
        versionId={versionId}
        disabled={saving}
        onChoose={(id) => {
          // A new song drops the partner, even from one duet to another. With a solo song the
          // partner field is hidden, and the old partner would otherwise be saved unseen.
          setVersionId(id);
          performers.setPartner(NO_ENTRY);
        }}
        onSearch={(isOpen) => setSearch(isOpen ? 'open' : 'over')}
      />
      <DialogButtons problem={search === 'refused' ? 'Choose the replacement track, or clear the search.' : problem}>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={cannotSave}>
          Save request
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}

import { useState } from 'react';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { allowedLibrary } from './queue.ts';
import { PartnerField, partnerBeside, presentSingers, SingerField } from './singer-fields.tsx';
import { SongChoice } from './song-choice.tsx';

export function EditRequestDialog({ requestId, close }: OpenDialog<'editRequest'>) {
  const { state } = useHost();
  // As it was when the host asked for it: what happens to it meanwhile is refused on saving.
  const [request] = useState(() => {
    const { show } = state.current;
    return show && byId.find(show.requests, requestId);
  });
  return request && <RequestForm request={request} close={close} />;
}

interface RequestFormProps {
  readonly request: QueueRequest;
  readonly close: () => void;
}

function RequestForm({ request, close }: RequestFormProps) {
  const { bridge, notices } = useHost();
  const singers = useHostState(presentSingers);
  const versions = useHostState(allowedLibrary);
  const [singerId, setSingerId] = useState(request.singerId ?? '');
  const [partnerId, setPartnerId] = useState(request.coSingerId ?? '');
  const [versionId, setVersionId] = useState(request.versionId);
  const { busy: saving, message: problem, run } = useAction();
  const version = byId.find(versions, versionId);

  const save = () => {
    if (saving || !version) return;
    const edit = async () => {
      const reply = await bridge.command({
        type: 'editRequest',
        requestId: request.id,
        singerId: singerId || null,
        versionId,
        coSingerId: partnerId || null,
      });
      if (!reply.ok) throw new Error(reply.error || 'The request could not be updated.');
      notices.show('Queued request updated.', 'success');
      close();
    };
    const about = ` for “${version.title}”`;
    void run(edit, '', (reason, isClosed) => `Could not update request${isClosed ? about : ''}: ${reason}`);
  };
  return (
    <Dialog title="Edit Queued Request" onCancel={saving ? null : close} onSubmit={save}>
      <SingerField
        singers={singers}
        singerId={singerId}
        disabled={saving}
        onChange={(id) => {
          setSingerId(id);
          setPartnerId(partnerBeside(id, partnerId));
        }}
      />
      {version?.isDuet && (
        <PartnerField
          singers={singers}
          singerId={singerId}
          partnerId={partnerId}
          disabled={saving}
          onChange={setPartnerId}
        />
      )}
      <SongChoice
        versions={versions}
        versionId={versionId}
        disabled={saving}
        onChoose={(id) => {
          setVersionId(id);
          setPartnerId('');
        }}
      />
      <DialogButtons problem={problem}>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={saving || !version}>
          Save request
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}

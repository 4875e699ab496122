/*
 * Draws the dialogs that the host's state holds. Each entry there carries the props of its dialog,
 * so opening and closing are changes of that state and nothing is kept here. A boundary around
 * them all catches a dialog that fails while it is drawn, and empties the entries so that the
 * window can be used again.
 */
import { Region } from '../../components/region.tsx';
import { AddToPlaylistDialog } from '../collections/add-to-playlist-dialog.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { AfterClosing } from '../host/use-action.ts';
import { EditSongDialog } from '../library/files/edit-song-dialog.tsx';
import { LibraryMediaManager } from '../library/files/library-media-manager.tsx';
import { MissingFilesReview } from '../library/files/missing-files-review.tsx';
import { PreferencesDialog } from '../preferences/preferences-dialog.tsx';
import { AddToQueueDialog } from '../show/add-to-queue-dialog.tsx';
import { EditRequestDialog } from '../show/edit-request-dialog.tsx';
import { HostSetupDialog } from './host-setup-dialog.tsx';
import { QuestionDialog } from './question-dialog.tsx';
import { SaveViewDialog } from './save-view-dialog.tsx';
import { VisiblePanelsDialog } from './visible-panels-dialog.tsx';

/** A dialog that can't be drawn closes: nothing of the window could be reached behind it. */
export function OpenDialogs() {
  const { state, notices } = useHost();
  const close = () => {
    // Whoever asked is waiting for an answer, so a question that fails counts as a no. This comes
    // first, because the next line removes the entry it is read from.
    state.current.dialogs.question?.answer(false);
    // All of them go, as it isn't known here which one has failed.
    state.change({ dialogs: {} });
    notices.show('The dialog has failed. Please open it again.', 'error');
  };
  return (
    <Region fallback={null} onFailure={close}>
      <AfterClosing value={notices.keep}>
        <Dialogs />
      </AfterClosing>
    </Region>
  );
}

/** Each dialog by its name in `dialogs.ts`, drawn while it is open. The question comes last: it stands above the others. */
function Dialogs() {
  const dialogs = useHostState((state) => state.dialogs);
  const { hostSetup, preferences, saveView, visiblePanels, addToQueue, addToPlaylist, editRequest, question } = dialogs;
  const { editSong, libraryFiles, missingFiles } = dialogs;
  // With a key, React builds the dialog anew when the song or the question changes while it is
  // open. Without it the new props would meet what was typed or chosen for the one before.
  return (
    <>
      {hostSetup && <HostSetupDialog {...hostSetup} />}
      {preferences && <PreferencesDialog {...preferences} />}
      {saveView && <SaveViewDialog {...saveView} />}
      {visiblePanels && <VisiblePanelsDialog {...visiblePanels} />}
      {addToQueue && <AddToQueueDialog {...addToQueue} />}
      {addToPlaylist && <AddToPlaylistDialog key={addToPlaylist.versionId} {...addToPlaylist} />}
      {editRequest && <EditRequestDialog {...editRequest} />}
      {editSong && <EditSongDialog key={editSong.versionId} {...editSong} />}
      {libraryFiles && <LibraryMediaManager {...libraryFiles} />}
      {missingFiles && <MissingFilesReview {...missingFiles} />}
      {question && <QuestionDialog key={question.text} question={question} />}
    </>
  );
}

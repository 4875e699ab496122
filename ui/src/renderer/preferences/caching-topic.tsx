/*
 * Lays out the preferences for downloaded media: current usage, whether downloads are kept and
 * where, the media tools, and the automatic Karaoke Nerds batch. Rows named by `of` read and
 * change the draft shared through usePreferences, so nothing here saves by itself. CacheFolder
 * adds two buttons that work through the host's bridge: one puts a chosen path into the draft, the
 * other asks the host to open the saved folder. Failures of both go to the shared message line
 * through tell.
 */
import { HelpButton } from '../../components/help-button.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { CacheUsage } from './cache-usage.tsx';
import { LinesPreference, Switch, TextPreference } from './draft-rows.tsx';
import { MediaToolsSettings } from './media-tools-settings.tsx';
import { usePreferences } from './preferences-context.ts';
import { ButtonRow } from './rows.tsx';

/** Where media comes from and stays. */
export function CachingTopic() {
  // Taken from the draft, not from the saved settings, so the auto-cache switch below is enabled
  // or disabled as soon as retention is toggled, before anything is saved.
  const { retainRemoteMedia } = usePreferences().draft;
  return (
    <>
      <CacheUsage />
      <Switch
        of="retainRemoteMedia"
        label="Keep downloaded tracks between sessions"
        help={[
          'Remote media caching help',
          'Keeps new downloads from YouTube, Karaoke Nerds, KaraFun and Party Tyme. Without it they lie in a temporary folder until you quit. Songs of a subscription need your account each time they play.',
        ]}
      />
      <CacheFolder />
      <MediaToolsSettings />
      <Switch
        of="karaokeNerdsAutoCache"
        label="Automatically cache selected Karaoke Nerds brands and artists"
        disabled={!retainRemoteMedia}
        help={[
          'Automatic video caching help',
          'Enable downloaded-track retention first. The batch begins after saving or launching. Queued songs take priority. Its notice shows the progress and can stop it.',
        ]}
      />
      <LinesPreference
        of="karaokeNerdsBrands"
        label="Brands to cache (1-per-line)"
        rows={3}
        help={[
          'Brands to cache help',
          'Use a full brand name, catalog code, or Karaoke Nerds page slug. Melvane caches eligible recordings for each matching brand.',
        ]}
      />
      <LinesPreference
        of="karaokeNerdsArtists"
        label="Artists to cache (1-per-line)"
        rows={3}
        help={[
          'Artists to cache help',
          'Use the full artist name of the catalog. Of each song Melvane takes the newest known recording, by its upload date when the catalog has no publication date.',
        ]}
      />
    </>
  );
}

function CacheFolder() {
  const { bridge } = useHost();
  const { change, tell } = usePreferences();
  const { busy, run } = useAction();
  const choose = async () => {
    // A rejection is told here and ends here, so to run the action looks like one that went
    // through. What tell returns then stands in for the path.
    const path = await bridge.chooseVideoCacheDirectory().catch(() => tell('Could not choose a download folder.'));
    // Without a path the draft keeps the folder it has. A chosen one goes into the same draft
    // field that the text row edits, and takes effect with the next save.
    if (path) change({ karaokeNerdsCacheDirectory: path });
  };
  // Passes no path along: a folder that has just been typed or chosen but not saved is unknown to
  // this call.
  const reveal = () =>
    bridge.revealVideoCacheDirectory().catch(() => tell('The saved download folder is not available yet.'));
  return (
    <>
      <TextPreference
        of="karaokeNerdsCacheDirectory"
        label="Remote media cache folder"
        placeholder="Choose an absolute directory path"
        spellCheck={false}
        help={[
          'Cache folder help',
          'Without a folder of your own, Karaoke Nerds and YouTube videos go to “Tarnwick Karaoke” in your Videos folder. Subscriptions have their own folders in the application’s profile. A new folder counts for new downloads: existing files stay where they are.',
        ]}
      />
      <ButtonRow>
        <SteadyButton
          disabled={busy}
          onClick={() => {
            // Clears what an earlier attempt told, so an old failure doesn't stand beside a new
            // result.
            tell('');
            void run(choose, '');
          }}
        >
          Choose cache folder…
        </SteadyButton>
        <SteadyButton
          onClick={() => {
            tell('');
            void reveal();
          }}
        >
          Open saved cache folder
        </SteadyButton>
        <HelpButton
          label="Cache folder buttons help"
          text="Choose a cache location and save preferences to use it. Open Saved Cache Folder opens the saved location in the file manager."
        />
      </ButtonRow>
    </>
  );
}

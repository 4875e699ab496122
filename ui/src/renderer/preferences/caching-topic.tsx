import { TextPreference } from './draft-rows.tsx';
import { MediaToolsSettings } from './media-tools-settings.tsx';

/** Where media comes from and stays. */
export function CachingTopic() {
  return (
    <>
      <MediaToolsSettings />
      <TextPreference
        of="ytDlpExecutable"
        label="Custom yt-dlp executable"
        placeholder="Leave blank to use the managed build"
        spellCheck={false}
      />
    </>
  );
}

import type { AddYouTubeInput } from '../../../../src/bridges/youtube-downloads.ts';
import type { Host } from '../host/host.ts';
import { revealVersion } from '../library/browse-library.ts';

/** Takes a video into the library and shows it there. Fails with its sentence. */
export async function addVideo(host: Host, input: AddYouTubeInput): Promise<void> {
  const answer = await host.bridge.addYouTube(input);
  if (!answer.ok) throw new Error(answer.error);
  revealVersion(host, answer.versionId);
  host.notices.show(answer.notice, 'success');
}

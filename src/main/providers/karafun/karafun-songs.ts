import { basename } from 'node:path';
import { AccountError } from '../../../catalog/karafun/account-error.ts';
import type { ReadKit } from '../../../catalog/karafun/kit-worker.ts';
import { type KitDescription, requestKit } from '../../../catalog/karafun/songs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { SignIn } from '../account.ts';
import type { SongService } from '../account-songs.ts';
import type { KaraFunAccess } from './karafun-access.ts';
import { downloadKit, kitPath, openKit } from './kit-file.ts';

const PREPARING = 'Preparing KaraFun audio. Press Play when it’s ready.';
const SIGNED_OUT = 'Sign in to KaraFun in Sources before playing this recording.';
const RENEWED = 'The KaraFun recording changed and is being prepared again.';

export function karaFunSongs(running: Running, access: KaraFunAccess): SongService<'karafun', KitDescription> {
  /** Of the song that was started last: it may be paused and resumed. It goes with its sign-in. */
  const started = new WeakMap<SignIn, { readonly versionId: string; readonly read: ReadKit }>();
  const mediaDomains = () => running.deployment.karaFun?.mediaDomains ?? [];
  return {
    provider: 'karafun',
    sentences: {
      signIn: 'Sign in to KaraFun in Sources, then press Play to continue.',
      notReady: 'Sign in to KaraFun and check the show policy before preparing this song.',
      preparing: PREPARING,
      failed: 'KaraFun preparation failed. Check storage space and retry.',
      unavailable: new AccountError('unavailable').message,
      occupied: 'The KaraFun cache directory is unavailable.',
    },
    isKnown: () => running.deployment.karaFun !== null,
    async offerOf({ catalog, songId }, signal) {
      if (catalog !== 'catalog') throw new AccountError('not-supported');
      if (access.account.status.state === 'disconnected') throw new Refusal(SIGNED_OUT);
      return access.ask(signal, (ask) => requestKit(ask, songId, mediaDomains()));
    },
    async bring(song) {
      const { source, offer, folder, signal } = song;
      const path = kitPath(folder, source.songId, offer);
      const { fingerprint } = (await openKit(path, offer, signal)) ?? (await downloadKit(path, song, mediaDomains()));
      return { path, fingerprint };
    },
    async rightTo({ versionId, offer, media, signIn, isActive, signal, isRead }) {
      if (!media) return PREPARING;
      const isSame = basename(media.path).includes(offer.md5);
      const last = started.get(signIn);
      const isKnown = last?.versionId === versionId && last.read.fingerprint === media.fingerprint;
      // A song is sung to its end from the recording that it was begun with.
      if (!isSame && !(isKnown && isActive)) return RENEWED;
      const read = isKnown ? last.read : await openKit(media.path, offer, signal, isRead);
      if (read?.fingerprint !== media.fingerprint) return PREPARING;
      started.set(signIn, { versionId, read });
      return { ended: signIn.ended, recording: read.kit };
    },
  };
}

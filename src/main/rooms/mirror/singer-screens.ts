import { type SingerPreviewFrame, singerPreview } from '../../../bridges/singer-preview.ts';
import type { SingerScreenStatus } from '../../../bridges/singer-screens.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import { discoverSingerScreenAddresses } from '../private-addresses.ts';
import { SingerScreenFrameHub } from './frame-hub.ts';
import { createDisplayPictures } from './picture-display.ts';
import { SingerScreenCapture } from './singer-screen-capture.ts';
import { SingerScreenServer } from './singer-screen-server.ts';

const MOST_VIEWERS = 64;
const SLOW_CLIENT_MS = 3_000;
const NETWORK_CHECK_MS = 30_000;
/** Nobody may have watched before. */
const FIRST_FRAME_MS = 2_500;
/** The host's preview is small: a song would pay for larger pictures, and most when one takes a megabyte of memory. */
const FOR_HOST = { width: 640, height: 380, quality: 80 };
const FOR_ROOM = { width: 1600, height: 1000, quality: 80 };
const ROOM_FRAME = { width: 960, height: 1000, quality: 55 };

/** The picture of the singer display, for the host's preview and for other screens in the venue. */
export interface SingerScreens {
  open(): Promise<void>;
  previewFrame(): SingerPreviewFrame | null;
  /** The same as a JPEG, small enough for the way through the relay. */
  roomFrame(): Promise<Uint8Array | null>;
  /** What the singer display's page answers, unparsed. */
  readonly hearPicture: (result: unknown) => void;
  /** The singer display closed: its last picture no longer counts. */
  forgetPicture(): void;
  /** Whether the server may listen, as the preferences say. */
  request(enabled: boolean): void;
  /** Starts, moves or stops the server; a problem becomes its status and never fails. */
  reconcile(): Promise<void>;
  status(): SingerScreenStatus;
  /** Tries again, as the preferences say. */
  retry(): Promise<SingerScreenStatus>;
  /** `address`: unparsed. */
  copyUrl(address: unknown): Promise<void>;
  /** Resolves when nothing is captured and the server no longer listens. */
  shutdown(): Promise<void>;
}

export function createSingerScreens(running: Running, services: Uses<'internetRoom' | 'underWay'>): SingerScreens {
  const hub = new SingerScreenFrameHub();
  const pictures = createDisplayPictures(running, services);
  const server = new SingerScreenServer(hub, {
    maxViewers: MOST_VIEWERS,
    slowClientMs: SLOW_CLIENT_MS,
    networkCheckMs: NETWORK_CHECK_MS,
    discoverAddresses: discoverSingerScreenAddresses,
  });
  const roomWatches = () => server.viewers > 0 || services.internetRoom.client?.screenSharing === true;
  const capture = new SingerScreenCapture(hub, {
    hasDemand() {
      if (running.shuttingDown) return false;
      const hostWatches = running.hostWindow?.visible && running.settings.hostVisiblePanels.preview;
      return hostWatches || roomWatches();
    },
    capture: () => pictures.take(roomWatches() ? FOR_ROOM : FOR_HOST),
    rest: pictures.rest,
  });
  // On Windows a port that opens by itself would make the firewall ask at each launch.
  let isRequested = process.platform !== 'win32';
  let failure = '';

  const reconcile = async () => {
    failure = '';
    const { singerScreenEnabled, singerScreenPort } = running.settings;
    try {
      if (running.shuttingDown || !singerScreenEnabled || !isRequested) await server.stop();
      else await server.start(singerScreenPort);
    } catch {
      failure =
        'The singer-screen port could not be opened. Check whether another app uses it, or choose a different port in Preferences → Singer Display.';
    }
  };

  const status = (): SingerScreenStatus => {
    const { state, port, urls, viewers, maxViewers: maximumViewers } = server.status();
    const hasStopped = state === 'failed';
    const message =
      failure ||
      (hasStopped && 'The singer-screen listener stopped unexpectedly. Retry sharing or choose another port.');
    const facts = { port, urls, viewers, maximumViewers };
    if (message) return { status: 'error', ...facts, message };
    return { status: state === 'listening' ? 'running' : 'stopped', ...facts };
  };

  const previewFrame = () => {
    const frame = hub.current;
    if (!frame) return null;
    const { jpeg, width, height } = frame;
    return { image: `data:image/jpeg;base64,${jpeg.toString('base64')}`, width, height };
  };

  let small: { readonly sequence: number; readonly jpeg: Uint8Array | null } | null = null;
  const roomFrame = async () => {
    const frame = hub.current ?? (await hub.next(FIRST_FRAME_MS));
    if (!frame) return null;
    // A picture that stays costs nothing.
    if (small?.sequence !== frame.sequence) {
      // One that can't be drawn is none; the next is tried all the same.
      const drawn = await running.desktop.pictures.redraw(frame.jpeg, ROOM_FRAME).catch(() => null);
      small = { sequence: frame.sequence, jpeg: drawn?.jpeg ?? null };
    }
    return small.jpeg;
  };

  return {
    async open() {
      hub.subscribe(() => running.tellHost(singerPreview.onSingerPreview, previewFrame()));
      capture.start();
      await reconcile();
    },
    previewFrame,
    roomFrame,
    hearPicture: pictures.hear,
    forgetPicture() {
      pictures.clear();
      capture.invalidate();
    },
    request(enabled) {
      isRequested = enabled;
    },
    reconcile,
    status,
    retry: () =>
      running.settingsUpdates.run(async () => {
        isRequested = running.settings.singerScreenEnabled;
        await reconcile();
        return status();
      }),
    async copyUrl(address) {
      const url = server.status().urls.find((one) => one === address);
      if (url === undefined) throw new Refusal('Choose a current singer-screen address.');
      await running.desktop.clipboard.writeText(url);
    },
    async shutdown() {
      capture.stop();
      await server.stop();
    },
  };
}

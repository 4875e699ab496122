/*
 * Plays three ways of letting others in: a session on the internet, a room in the local network
 * and the host's remote controller. Each keeps its own `status`, changed by a `become` that merges
 * a patch. The two rooms push every change to the page, while the controller only returns its
 * status as the reply. Opening a room takes 100 ms with a state in between, and certain inputs
 * make it fail, so that pages can be seen waiting and failing.
 */
import { type InternetRoomStatus, internetRoom } from '../../src/bridges/internet-room.ts';
import { type LanRoomStatus, lanRoom } from '../../src/bridges/lan-room.ts';
import { type RemoteControllerStatus, remoteHostController } from '../../src/bridges/remote-host-controller.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

/**
 * A complete status, so merging it over an open room also clears the guests, the address and the
 * invitation.
 */
const CLOSED: LanRoomStatus = {
  available: true,
  room: 'closed',
  roomId: null,
  lanOrigin: null,
  invitation: null,
  guests: [],
  interfaces: [{ id: 'wireless', label: 'wlan0 (192.168.77.1)' }],
  message: '',
};
/**
 * The position gives a guest the singer id, so the first is `singer-0`.
 */
const GUESTS = ['Юрій', 'Ines Vaara-Lindqvist', 'さくら', 'Maximiliana Featheringstone-Okonkwo'];

const OFF: InternetRoomStatus = {
  available: true,
  state: 'stopped',
  suggestedSlug: 'nettlewick',
  slug: null,
  joinUrl: null,
  guests: [],
  message: 'Start a session to invite singers.',
  canImportConnection: true,
  screenActive: false,
  screenUrl: null,
};

/**
 * A room on the internet that opens after a moment, unless its code is "taken", and ends unless it is "stuck". `pushInternetRoom` in the page makes it
 * what a test wants.
 */
export function answerInternetRoom({ answer, push }: AnsweredBridge): void {
  const { internetSessions } = internetRoom;
  let status = OFF;
  // Replaces the object instead of changing it, so `OFF` keeps its values for the next reset.
  const become = (patch: Partial<InternetRoomStatus>) => {
    status = { ...status, ...patch };
    push(internetSessions.subscribe, status);
  };
  const start = async (slug: string) => {
    become({ state: 'starting', slug, message: 'Starting your internet session…', canImportConnection: false });
    await new Promise((resolve) => setTimeout(resolve, 100));
    // A stop during the wait has set another state by now. Without this check the session would go
    // online after the host had ended it.
    if (status.state !== 'starting') return;
    if (slug === 'taken') {
      // The state is reset before the error is thrown, so the page can offer a new start. The
      // refused name stays in `slug`, and the error repeats the message just pushed.
      become({ ...OFF, slug, message: 'That session name is already in use. Choose another name.' });
      throw new Error(status.message);
    }
    const guests = GUESTS.map((name, index) => ({ singerId: `singer-${index}`, name }));
    const message = 'Session online. Share the singer link to invite your guests.';
    become({ state: 'online', joinUrl: `https://rooms.example/${slug}`, guests, message });
  };
  const stop = async () => {
    // `OFF` removes link, guests and screen at once, before the end is confirmed. `slug` is
    // carried over because the check after the wait needs it.
    become({ ...OFF, state: 'stopping', slug: status.slug, message: 'Ending your internet session…' });
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (status.slug === 'stuck') {
      // The slug stays `stuck`, so another try to stop fails in the same way.
      become({ state: 'failed', message: 'The server could not confirm the session ended. Try End Session again.' });
      throw new Error('Session cleanup is incomplete.');
    }
    become({ state: 'stopped', message: 'Session ended. Internet singers no longer have access.' });
  };
  Object.assign(globalThis, { pushInternetRoom: become });
  answer(internetSessions.status, () => status);
  answer(internetSessions.start, ({ slug }) => start(slug));
  answer(internetSessions.stop, stop);
  // Only `stopped` leads to a start, under the suggested name. A session that is starting, online
  // or failed is stopped instead.
  answer(internetSessions.toggle, () => (status.state === 'stopped' ? start(status.suggestedSlug) : stop()));
  answer(internetSessions.chooseConnectionFile, () => {});
  answer(internetSessions.copyLink, () => {});
  answer(internetSessions.copyScreenLink, () => {});
  answer(internetSessions.openShareLink, () => {});
  answer(internetSessions.openShareMenu, () => {});
  answer(internetSessions.revokeGuest, (singerId) =>
    become({ guests: status.guests.filter((one) => one.singerId !== singerId) }),
  );
  answer(internetSessions.startScreen, () =>
    become({
      screenActive: true,
      screenUrl: `${status.joinUrl}/screen#T8-MJLFHeNp_riacQuEi-R9ItYXy8FFHqx-ffCv46nY`,
    }),
  );
  answer(internetSessions.stopScreen, () => become({ screenActive: false, screenUrl: null }));
}

/** A room in the local network that opens whatever its files are, but not on port 1. */
export function answerRooms({ answer, push }: AnsweredBridge): void {
  const { remote } = lanRoom;
  let status = CLOSED;
  let invitations = 0;
  const become = (patch: Partial<LanRoomStatus>) => {
    status = { ...status, ...patch };
    push(remote.subscribe, status);
  };
  answer(remote.status, () => status);
  answer(remote.chooseCertificate, () => ({ token: 'certificate', label: 'sing.nettlewick.example.pem' }));
  answer(remote.choosePrivateKey, () => ({ token: 'key', label: 'sing.nettlewick.example.key' }));
  // The page is told `opening` first. On port 1 the room goes back to `CLOSED` before the error is
  // thrown, so it doesn't stay in the state in between.
  answer(remote.openLan, async ({ hostname, port }) => {
    become({ room: 'opening' });
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (port === 1) {
      become(CLOSED);
      throw new Error('Remote room could not open. Check the TLS files, trust, hostname and selected interface.');
    }
    const guests = GUESTS.map((name, index) => ({ singerId: `singer-${index}`, name }));
    become({ room: 'open', roomId: 'room', lanOrigin: `https://${hostname}:${port}`, guests });
  });
  answer(remote.closeRoom, () => become(CLOSED));
  answer(remote.createInvitation, (seconds) => {
    // The counter isn't set back when the room closes. It forms the end of the invitation code,
    // which is filled up in front to 43 characters, so two links from the same room differ.
    invitations += 1;
    const link = `${status.lanOrigin}/singer/#invite=${`${invitations}`.padStart(43, 'HIUAxrPmD-P5svKXuYeNQluhBYuPaDopeaqMKV8Wggo')}`;
    // `endsAt` is in milliseconds: 600 seconds add 600,000 to the present time. A new invitation
    // takes the place of the one before.
    become({ invitation: { link, endsAt: Date.now() + seconds * 1000 } });
    return link;
  });
  answer(remote.copyInvitation, () => {});
  answer(remote.revokeInvitations, () => become({ invitation: null }));
  answer(remote.revokeGuest, (singerId) =>
    become({ guests: status.guests.filter((one) => one.singerId !== singerId) }),
  );
}

/** The host's controller starts whatever its files are, but not on port 1. */
export function answerController({ answer }: AnsweredBridge): void {
  const { remoteHostController: controller } = remoteHostController;
  let status: RemoteControllerStatus = {
    username: '',
    url: null,
    interfaces: ['192.168.77.1'],
    certificate: '',
    privateKey: '',
  };
  // Nothing is pushed here; a caller learns of the change from the returned status.
  const become = (patch: Partial<RemoteControllerStatus>) => {
    status = { ...status, ...patch };
    return status;
  };
  answer(controller.status, () => status);
  // Only the username is taken from the credentials and kept.
  answer(controller.setCredentials, ({ username }) => become({ username }));
  // `kind` is also the name of the status field to fill: `certificate` sets that field to a name
  // ending in pem, any other kind gets one ending in key.
  answer(controller.chooseFile, (kind) =>
    become({ [kind]: `sing.nettlewick.example.${kind === 'certificate' ? 'pem' : 'key'}` }),
  );
  answer(controller.start, ({ hostname, port }) => {
    // Thrown before `become`, so a failed start leaves the status as it was.
    if (port === 1) throw new Error('Another program uses this port. Choose a different one.');
    return become({ url: `https://${hostname}:${port}/host/` });
  });
  // Username and chosen files stay, so the controller can be started again without entering them
  // anew.
  answer(controller.stop, () => become({ url: null }));
  answer(controller.open, () => {});
}

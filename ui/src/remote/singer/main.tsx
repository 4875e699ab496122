import '../old-phones.ts';
import '../../tokens.css';
import '../phone.css';
import './page.css';
import './regions.css';
import './songs.css';
import { createRoot } from 'react-dom/client';
import { validateSessionSlug } from '../../../../src/shared/session-link.ts';
import { closeKeyboardWithPresses } from '../../components/close-keyboard.ts';
import { calmHastyHands } from '../../components/hasty-hands.ts';
import { readInvitationFromHash } from './room/invitation.ts';
import { createLanGuestTransport } from './room/lan-transport.ts';
import { SingerClient } from './room/singer-client.ts';
import { NoInvitation } from './screens/no-invitation.tsx';
import { RelaySessionGate } from './screens/relay-session-gate.tsx';
import { SingerPage } from './screens/singer-page.tsx';

const place = document.getElementById('root');
if (!place) throw new Error('The page has no root element.');
closeKeyboardWithPresses(document);
calmHastyHands(document);

// Only the relay serves pages at a room's code; a host in the venue's network has his at a name that no room can take.
const code = /^\/([a-z0-9-]+)\/?$/.exec(location.pathname)?.[1];
if (code !== undefined && validateSessionSlug(code) === null) {
  createRoot(place).render(<RelaySessionGate code={code} />);
} else {
  const ask = createLanGuestTransport(location.origin);
  const root = createRoot(place);
  let client: SingerClient | null = null;
  const enter = () => {
    const invitation = readInvitationFromHash(location, history);
    if (client) return void client.invite(invitation);
    if (invitation !== '') client = new SingerClient(ask, invitation);
    root.render(client ? <SingerPage client={client} /> : <NoInvitation />);
  };
  enter();
  // Another link of the same room, opened in the same tab, loads no new page.
  addEventListener('hashchange', enter);
}

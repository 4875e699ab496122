import '@fontsource-variable/nunito-sans';
import '../tokens.css';
import '../components/base.css';
import '../window-bridges.ts';
import { createRoot } from 'react-dom/client';
import { createHost, HostContext } from './host/host.ts';
import { connectHost } from './shell/connect-host.ts';
import { Workspace } from './shell/workspace.tsx';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element.');

const host = createHost(qmr);
connectHost(host);
// A part of the window that failed is a fault too, although the others go on.
createRoot(root, { onCaughtError: (error) => reportError(error) }).render(
  <HostContext value={host}>
    <Workspace />
  </HostContext>,
);

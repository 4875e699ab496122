import { onTestFinished } from 'vitest';
import { makeResources } from '../fixtures/packaged-resources.ts';
import type { RelayProcess } from '../relay/start-relay.ts';
import { noteOpenedAddresses } from './opened-addresses.ts';
import { type StartedApp, startApp } from './start-app.ts';

/** The application as somebody publishes it who has this relay. It is killed after the test. */
export async function startWithRelay(profile: string, relay: RelayProcess): Promise<StartedApp> {
  const app = await startApp({
    profile,
    screens: [{ width: 1440, height: 900 }],
    environment: {
      MELVANE_RESOURCES: makeResources(profile, { relayOrigin: relay.origin }),
      NODE_EXTRA_CA_CERTS: relay.certificate,
      ...noteOpenedAddresses(profile),
    },
  });
  onTestFinished(app.kill);
  return app;
}

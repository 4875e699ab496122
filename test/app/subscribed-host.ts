import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Deployment } from '../../src/main/deployment.ts';
import { browserPath } from '../fixtures/built-page.ts';
import { makeResources } from '../fixtures/packaged-resources.ts';
import type { Service } from '../service/service.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

interface Subscription {
  readonly service: Service;
  readonly login: { readonly username: string; readonly password: string };
  readonly deployment: Partial<Deployment>;
  readonly environment?: Readonly<Record<string, string>>;
}

/** The application of a host who pays for a service: his login lies in the folder, as "login.txt". */
export async function startSubscribed(folder: string, subscription: Subscription): Promise<StartedApp> {
  const { service, login, deployment, environment } = subscription;
  writeFileSync(join(folder, 'login.txt'), `${login.username}:${login.password}\n`);
  prepareNight(folder, { songs: [], requests: [], settings: { hostHandle: 'lanterns' } });
  const app = await startApp({
    profile: folder,
    screens: [{ width: 1440, height: 900 }],
    environment: { ...subscribedEnvironment(folder, service.certificate, deployment), ...environment },
  });
  onTestFinished(app.kill);
  return app;
}

/** `certificate`: the file with those of all services. */
export function subscribedEnvironment(folder: string, certificate: string, deployment: Partial<Deployment>) {
  return {
    HOME: folder,
    // The keyring of whoever runs the tests is none of their business.
    DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
    NODE_EXTRA_CA_CERTS: certificate,
    MELVANE_RESOURCES: makeResources(folder, deployment),
  };
}

/** For `MELVANE_BROWSER`, where the host signs in on a service's own page: a browser trusts nobody for a test's sake. */
export function trustingBrowser(folder: string): string {
  const browser = join(folder, 'browser.sh');
  writeFileSync(browser, `#!/bin/sh\nexec '${browserPath()}' --ignore-certificate-errors "$@"\n`);
  chmodSync(browser, 0o755);
  return browser;
}

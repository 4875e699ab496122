import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, vi } from 'vitest';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { makeCertificateFor, type OwnCertificate } from '../fixtures/own-certificate.ts';
import { makeResources } from '../fixtures/packaged-resources.ts';
import { openPhoneBrowser, VENUE_ADDRESS } from '../fixtures/private-network.ts';
import { readQrCodeOfPng } from '../fixtures/read-qr-code.ts';
import type { Service } from '../service/service.ts';
import { click, find, mouse } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

/** All of it is gone after the test. */
export function certificateFor(names: string, days: number): OwnCertificate {
  const certificate = makeCertificateFor(names, days);
  onTestFinished(certificate.remove);
  return certificate;
}

/** The application in the network of a venue, which is killed after the test. The environment says whom it trusts. */
export async function startVenueNight(
  environment: Readonly<Record<string, string>>,
  settings: Partial<Settings> = {},
): Promise<StartedApp & { readonly profile: string }> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-venue-'));
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  prepareNight(profile, {
    songs: [
      { id: 'lanterns-1', seconds: 120 },
      { id: 'lanterns-2', seconds: 1 },
    ],
    requests: [['Ana', 'lanterns-1']],
    settings,
  });
  const app = await startApp({
    profile,
    screens: [{ width: 1440, height: 900 }],
    environment,
  });
  onTestFinished(app.kill);
  return { ...app, profile };
}

/** For an application that finds the service's catalog, and trusts it as well as its own room. */
export function withCatalog(folder: string, service: Service, room: OwnCertificate): Readonly<Record<string, string>> {
  const trusted = join(folder, 'trusted.pem');
  writeFileSync(trusted, [room.path, service.certificate].map((path) => readFileSync(path)).join('\n'));
  const resources = makeResources(folder, { catalogOrigin: service.origin });
  return { NODE_EXTRA_CA_CERTS: trusted, MELVANE_RESOURCES: resources };
}

/** Opens the room, and a guest joins with his phone. */
export async function joinByPhone(host: Page, certificate: OwnCertificate): Promise<Page> {
  await prepareRoom(host, VENUE_ADDRESS, certificate);
  await click(host, 'Open Room', 'button');
  await find(host, 'Copy Link', 'button');
  const phones = await openPhoneBrowser();
  onTestFinished(() => phones.close());
  const phone = await phones.newPage();
  await phone.goto(await readCode(host));
  await click(phone, 'Your name', 'textbox');
  await phone.keyboard.type('Юрій');
  await click(phone, 'Join the show', 'button');
  return phone;
}

/** Up to "Open Room". */
export async function prepareRoom(host: Page, hostname: string, certificate: OwnCertificate): Promise<void> {
  await click(host, 'Dada Rorav', 'button');
  await host.locator('summary ::-p-text(Local Network Room)').click();
  await mouse.choose(host, 'Private network address', `venue (${VENUE_ADDRESS})`);
  await click(host, 'Certificate hostname', 'textbox');
  await host.keyboard.type(hostname);
  await chooseFiles(host, certificate);
}

export async function chooseFiles(host: Page, { path, keyPath }: OwnCertificate): Promise<void> {
  for (const [button, file] of [
    ['Choose TLS Certificate…', path],
    ['Choose TLS Private Key…', keyPath],
  ] as const) {
    await click(host, button, 'button');
    await find(host, 'Choose', 'button');
    await host.keyboard.type(file);
    await host.keyboard.press('Enter');
    // The file counts, and the next one can be chosen, when the button can be pressed again.
    await host.waitForSelector(`button:not([aria-disabled="true"]) ::-p-text(${button})`);
  }
}

/** The link that guests read off the host window, as soon as it stands there. */
export function readCode(host: Page): Promise<string> {
  const read = async () => readQrCodeOfPng(await host.screenshot()) ?? expect.fail('There is no code.');
  return vi.waitFor(read, { timeout: 30_000 });
}

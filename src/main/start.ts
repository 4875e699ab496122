import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { developmentFacts } from '../platform/application-facts.ts';
import { createApplication } from '../platform/application-life.ts';
import { startDesktop } from '../platform/index.ts';
import { Refusal } from '../shared/refusal.ts';

const title = 'Tarnwick Melvane';
const background = '#090e18';

const application = createApplication(developmentFacts(resolve(import.meta.dirname, '../..')));
const { facts } = application;
const { values } = parseArgs({
  args: [...facts.arguments],
  options: { 'user-data-dir': { type: 'string' } },
  strict: false,
});
const chosenFolder = values['user-data-dir'];
const profileFolder =
  typeof chosenFolder === 'string' && chosenFolder !== ''
    ? resolve(facts.workingFolder, chosenFolder)
    : facts.defaultProfileFolder;
mkdirSync(profileFolder, { recursive: true });

async function openHostWindow(): Promise<void> {
  const pagesFolder = join(facts.applicationFolder, 'build/pages');
  const desktop = await startDesktop(application, { profileFolder, pagesFolder, title, background });
  const host = await desktop.createWindow({
    page: 'renderer/index.html',
    title,
    width: 1440,
    height: 900,
    position: null,
    background,
    shown: 'focused',
    zoom: 1,
    bridge: null,
    menu: 'shown',
  });
  host.closed.subscribe(application.quit);
  await host.load();
}

application.laterLaunch.subscribe(() => {});
if (await application.claimProfile(profileFolder)) {
  try {
    await openHostWindow();
  } catch (error) {
    console.error(error instanceof Refusal ? error.message : error);
    application.exit(1);
  }
} else {
  application.exit(0);
}

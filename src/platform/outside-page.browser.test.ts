import { chmodSync, existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Service, startService } from '../../test/service/service.ts';
import { browserPlaces } from '../shared/browser-places.ts';
import { createOutsidePages, type OutsidePage, type OutsideRequest } from './outside-page.ts';

let own: Service;
let foreign: Service;
let folder: string;

const html = (content: string) => ({ status: 200, type: 'text/html', content });
const script = (content: string) => ({ status: 200, type: 'text/javascript', content });

/** Everything that a page may try to get past the judge. */
const PAGE = `<title>Sign in</title><h1>Sign in</h1>
<iframe src="https://foreign.example/frame"></iframe>
<form method="post" action="/login"><input name="login" value="ana"></form>
<iframe src="mailto:ana@own.example"></iframe>
<a href="https://foreign.example/elsewhere" id="away">Away</a>
<a href="mailto:ana@own.example" id="letter">Write to us</a>
<script>
  document.cookie = 'secret=1';
  fetch('/api');
  new Worker('/worker.js');
  new Worker(URL.createObjectURL(new Blob(["new WebSocket('wss://foreign.example/socket')"])));
  try { new WebSocket('wss://foreign.example/socket'); } catch {}
  const empty = open();
  setInterval(() => { document.body.className = empty.closed ? 'alone' : ''; }, 50);
</script>`;

beforeAll(async () => {
  [own, foreign] = (await Promise.all(
    ['own.example', 'foreign.example'].map((name) => startService({ names: [name], port: 443 })),
  )) as [Service, Service];
  own.answer('/', html(PAGE));
  own.answer('/api', html('fine'));
  own.answer('/login', html('Welcome'));
  own.answer('/worker.js', script("fetch('/from-worker'); new WebSocket('wss://foreign.example/socket')"));
  foreign.answer('/frame', html("<script>fetch('/from-frame'); fetch('/media.mp4')</script>"));

  folder = mkdtempSync(join(tmpdir(), 'melvane-outside-'));
  const browser = browserPlaces(process.platform, process.env).find((place) => existsSync(place));
  const names = `MAP own.example ${own.address}, MAP foreign.example ${foreign.address}, MAP * ~NOTFOUND`;
  const program = join(folder, 'browser');
  writeFileSync(
    program,
    `#!/bin/sh\nexport PATH='${folder}':"$PATH"\nexec ${browser} --ignore-certificate-errors --disable-popup-blocking '--host-resolver-rules=${names}' "$@"\n`,
  );
  chmodSync(program, 0o755);
  const writesLetters = join(folder, 'xdg-email');
  writeFileSync(writesLetters, `#!/bin/sh\ntouch '${folder}/letter'\n`);
  chmodSync(writesLetters, 0o755);
  vi.stubEnv('MELVANE_BROWSER', program);
  vi.stubEnv('MELVANE_TEST_SCREENS', '1280x720');
});
afterAll(async () => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
  await Promise.all([own, foreign].map((service) => service[Symbol.asyncDispose]()));
});

const pathsOf = ({ seen }: Service) => seen.map(({ path }) => path);

test('all that a page sends is judged, its sockets lead nowhere, and nothing of it stays', async () => {
  const asked: OutsideRequest[] = [];
  const pages = createOutsidePages(folder, folder);
  const page: OutsidePage = await pages.open({
    title: 'Sign in',
    width: 800,
    height: 600,
    muted: true,
    userAgent: 'Melvane/1',
    judge(request) {
      asked.push(request);
      if (request.address.endsWith('.mp4') || request.address.endsWith('/elsewhere')) return false;
      if (request.address === 'https://nowhere.example/') return '<title>Ours</title>';
      return request.address.endsWith('/frame') ? { ...request.headers, Referer: 'https://melvane.example/' } : true;
    },
  });
  const answers: string[] = [];
  const links: string[] = [];
  page.linkFollowed.subscribe((address) => links.push(address));
  page.answered.subscribe(async (answer) => {
    if (answer.method === 'POST') answers.push(`${answer.status} ${answer.sent} ${await answer.body()}`);
  });
  await page.load('https://own.example/');
  await expect.poll(() => pathsOf(own)).toEqual(expect.arrayContaining(['/', '/api', '/worker.js', '/from-worker']));
  await expect.poll(() => pathsOf(foreign)).toEqual(['/frame', '/from-frame']);
  expect(foreign.seen[0]?.headers.referer).toBe('https://melvane.example/');
  expect(own.seen[0]?.headers['user-agent']).toMatch(/^Melvane\/1 /);
  expect(asked.filter(({ isWholePage }) => isWholePage).map(({ address }) => address)).toEqual([
    'https://own.example/',
  ]);

  await page.run(`void open('https://foreign.example/popup')`);
  await page.run(`document.getElementById('away').click()`);
  // The browser may ask for the page's icon after it.
  await expect.poll(() => asked.map(({ address }) => address)).toContain('https://foreign.example/elsewhere');
  expect(await page.run('document.title')).toBe('Sign in');
  await expect.poll(() => page.run('document.body.className')).toBe('alone');
  await page.run(`document.getElementById('letter').click()`);
  await page.run('document.forms[0].submit()');
  await expect.poll(() => answers).toEqual(['200 login=ana Welcome']);
  expect(pathsOf(foreign)).toEqual(['/frame', '/from-frame']);
  expect(links).toEqual(['https://foreign.example/popup']);

  await page.load('https://nowhere.example/');
  await expect.poll(() => page.run('document.title')).toBe('Ours');

  own.trouble('/', { answer: 'endless' });
  const unfinished = new Promise((resolve) => {
    page.answered.subscribe((answer) => resolve(answer.body().catch(() => 'lost')));
  });
  await page.load('https://own.example/');

  expect(existsSync(join(folder, 'letter'))).toBe(false);
  let isClosed = false;
  page.closed.subscribe(() => {
    isClosed = true;
  });
  await pages.closeAll();
  expect(isClosed).toBe(true);
  expect(await unfinished).toBe('lost');
  expect(
    readdirSync(folder)
      .filter((name) => name.startsWith('outside'))
      .flatMap((name) => readdirSync(join(folder, name))),
  ).toEqual([]);
});

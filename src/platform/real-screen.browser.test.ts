import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestDesktop } from './desktop.fixture.ts';

/* What only a window manager and a screen that is looked at can show. */

const children: ChildProcess[] = [];
let windowManager: ChildProcess;
const run = (program: string, words: readonly string[], stdio: 'ignore' | 'pipe') => {
  const child = spawn(program, words, { stdio: ['ignore', stdio, 'ignore'] });
  children.push(child);
  return child;
};
const pointerAndKeys = (...words: readonly string[]) => execFileSync('xdotool', words, { encoding: 'utf8' }).trim();
const title = () => pointerAndKeys('getactivewindow', 'getwindowname');
const focused = () => title().split(' ')[0];

beforeAll(async () => {
  // A key that a busy computer holds too long would repeat itself.
  const screen = run('Xvfb', ['-r', '-displayfd', '1', '-screen', '0', '1280x800x24', '-nolisten', 'tcp'], 'pipe');
  const [number] = await once(screen.stdout ?? screen, 'data');
  vi.stubEnv('DISPLAY', `:${String(number).trim()}`);
  windowManager = run('openbox', [], 'ignore');
});
afterAll(async () => {
  for (const child of children.reverse()) {
    const ended = once(child, 'exit');
    if (child.kill()) await ended;
  }
  vi.unstubAllEnvs();
});

/** Films the screen. The function it gives ends that, and answers in how many pictures a tenth of it was bright. */
async function film(): Promise<() => Promise<number>> {
  const input = ['-f', 'x11grab', '-framerate', '25', '-i', process.env.DISPLAY ?? ''];
  // Without copies: a camera that stalls would fill the gap with them.
  const output = ['-vf', 'scale=160:100,format=gray', '-fps_mode', 'vfr', '-f', 'rawvideo', '-'];
  const camera = run('ffmpeg', ['-loglevel', 'error', ...input, ...output], 'pipe');
  const parts: Buffer[] = [];
  camera.stdout?.on('data', (part: Buffer) => parts.push(part));
  await once(camera.stdout ?? camera, 'data');
  return async () => {
    camera.kill('SIGINT');
    await once(camera, 'close');
    const pictures = Buffer.concat(parts);
    const pixels = 160 * 100;
    let bright = 0;
    for (let start = 0; start + pixels <= pictures.length; start += pixels) {
      const light = pictures.subarray(start, start + pixels).filter((pixel) => pixel > 160);
      if (light.length > pixels / 10) bright++;
    }
    return bright;
  };
}

test.runIf(process.platform === 'linux')(
  'windows open in the dark without a flash, and leave each other the focus',
  async () => {
    const dark = '<body style="background:#090e18">';
    const endFilm = await film();
    const busy =
      '<script>setInterval(() => { for (const start = Date.now(); Date.now() < start + 400; ); }, 500)</script>';
    const { desktop, open, close } = await startTestDesktop('', {
      'host.html': `<title>Host</title>${dark}<input autofocus style="background: #000" oninput="document.title = 'Host ' + value">`,
      'display.html': `<title>Display</title>${dark}${busy}`,
    });
    try {
      const host = await open({ page: 'host.html', background: '#090e18' });
      expect(host.bounds()).toEqual({ x: 240, y: 116, width: 800, height: 600 });
      const place = { x: 100, y: 100, width: 500, height: 300 };
      const display = await open({ page: 'display.html', shown: 'hidden', width: 600, height: 400 });
      await expect.poll(focused).toBe('Host');

      await display.setBounds(place);
      expect(display.visible).toBe(false);
      const letters = 'abcdefghijklmnopqrstuvwxyz';
      let typed = '';
      const typeMeanwhile = async (shown: Promise<void>) => {
        typed += letters;
        const typing = run('xdotool', ['type', '--delay', '60', letters], 'ignore');
        await Promise.all([shown, once(typing, 'exit')]);
        // Those that went astray come a moment later.
        await expect.poll(() => [...title().slice('Host '.length)].sort()).toEqual([...typed].sort());
      };
      await typeMeanwhile(display.show(false));
      await expect.poll(() => [focused(), display.visible, display.bounds()]).toEqual(['Host', true, place]);
      await display.hide();
      await typeMeanwhile(display.showFullscreen(false));
      await expect.poll(() => display.bounds()).toEqual(desktop.monitors.all()[0]?.bounds);
      expect(focused()).toBe('Host');
      await display.setFullscreen(false);
      await expect.poll(() => display.bounds()).toEqual(place);

      // What is asked for last holds.
      await display.hide();
      await Promise.all([display.show(false), display.hide()]);
      expect(display.visible).toBe(false);

      // On a busy computer it comes up late, and whoever shows it waits.
      windowManager.kill('SIGSTOP');
      setTimeout(() => windowManager.kill('SIGCONT'), 3_000);
      await display.showFullscreen(false);
      expect(display.fullscreen).toBe(true);
      await display.setFullscreen(false);

      display.closeRequested.subscribe((request) => {
        request.refuse();
        void display.hide();
      });
      await display.focus();
      await expect.poll(focused).toBe('Display');
      pointerAndKeys('key', 'alt+F4');
      await expect.poll(() => [focused(), display.alive, display.visible]).toEqual(['Host', true, false]);
    } finally {
      await close();
    }
    // The browser's first picture can't always be helped. Without our colours there are dozens.
    expect(await endFilm()).toBeLessThan(6);
  },
);

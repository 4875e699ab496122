import type { DevtoolsSession } from './devtools.ts';
import type { Clipboard } from './platform.ts';

/**
 * The system's clipboard by way of a page, which reaches it on every system and needs no further program. `ourPage`
 * gives a living page of our origin; it need not be visible.
 */
export function createClipboard(ourPage: () => Promise<Pick<DevtoolsSession, 'send'>>): Clipboard {
  async function evaluate(expression: string): Promise<unknown> {
    const page = await ourPage();
    const run = async (code: string): Promise<unknown> => {
      const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
        expression: code,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    };
    const origin = String(await run('location.origin'));
    for (const name of ['clipboard-read', 'clipboard-write']) {
      await page.send('Browser.setPermission', { permission: { name }, setting: 'granted', origin });
    }
    // Only a page with the focus may use the clipboard. One that has it, or keeps it for its own reasons, is left alone.
    if (await run('document.hasFocus()')) return run(expression);
    await page.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    try {
      return await run(expression);
    } finally {
      await page.send('Emulation.setFocusEmulationEnabled', { enabled: false });
    }
  }

  return {
    async writeText(text) {
      await evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
    },
    async writePng(picture) {
      const bytes = JSON.stringify(Buffer.from(picture).toString('base64'));
      await evaluate(`(async () => {
        const bytes = Uint8Array.from(atob(${bytes}), (character) => character.charCodeAt(0));
        const picture = new Blob([bytes], { type: 'image/png' });
        await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
      })()`);
    },
    async readText() {
      return String(await evaluate('navigator.clipboard.readText()'));
    },
  };
}

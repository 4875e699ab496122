import type { DevtoolsSession } from './devtools.ts';
import type { Pictures } from './platform.ts';

/**
 * Pictures by way of a page: the browser reads them where they can do no harm, and the main loop stays free. `ourPage`
 * gives a living page of our origin; it need not be visible.
 */
export function createPictures(ourPage: () => Promise<Pick<DevtoolsSession, 'send'>>): Pictures {
  return {
    async redraw(picture, { width, height, quality }) {
      const page = await ourPage();
      const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
        expression: `(${redrawInPage})(${JSON.stringify(Buffer.from(picture).toString('base64'))}, ${width}, ${height}, ${quality / 100})`,
        awaitPromise: true,
        returnByValue: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      const drawn = result.value as Awaited<ReturnType<typeof redrawInPage>>;
      return drawn && { ...drawn, jpeg: Buffer.from(drawn.jpeg, 'base64') };
    },
  };
}

/** Runs in the page, and knows nothing but what it is given. */
async function redrawInPage(base64: string, width: number, height: number, quality: number) {
  const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  const picture = await createImageBitmap(new Blob([bytes])).catch(() => null);
  if (!picture) return null;
  const scale = Math.min(1, width / picture.width, height / picture.height);
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(picture.width * scale)),
    Math.max(1, Math.round(picture.height * scale)),
  );
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('The browser has no room for a picture.');
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const jpeg = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg', quality })).arrayBuffer());
  let letters = '';
  for (let start = 0; start < jpeg.length; start += 32_768) {
    letters += String.fromCharCode(...jpeg.subarray(start, start + 32_768));
  }
  return { jpeg: btoa(letters), width: canvas.width, height: canvas.height };
}

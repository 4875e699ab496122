import { bytesOfBase64 } from './base64.ts';

/** As wide as the largest screen. */
const MOST_PIXELS = 3840;
const PNG = 'data:image/png;base64,';

/**
 * Shows a picture no larger than a screen needs it: at once, or when it has been made smaller. A larger PNG, which may be a
 * small file, would be decoded whole whenever something moves beside it, and the first song stand still meanwhile. Of a
 * JPEG the browser takes what it needs.
 */
export function fitToScreen(address: string, show: (address: string) => void): void {
  const { width, height } = sizeOfPng(address);
  const scale = MOST_PIXELS / Math.max(width, height);
  if (scale >= 1) show(address);
  else makeSmaller(address, Math.ceil(width * scale), Math.ceil(height * scale)).then(show, () => show(address));
}

/** As the file's head says. 0: it is no PNG. */
function sizeOfPng(address: string): { readonly width: number; readonly height: number } {
  if (!address.startsWith(PNG)) return { width: 0, height: 0 };
  const head = new DataView(bytesOfBase64(address.slice(PNG.length, PNG.length + 32)).buffer);
  return head.byteLength < 24 ? { width: 0, height: 0 } : { width: head.getUint32(16), height: head.getUint32(20) };
}

async function makeSmaller(address: string, width: number, height: number): Promise<string> {
  const file = new Blob([bytesOfBase64(address.slice(PNG.length))]);
  const size = { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' } as const;
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(await createImageBitmap(file, size));
  const smaller = await canvas.convertToBlob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(smaller);
  });
}

/*
 * Reads drawn QR codes back with a separate decoder, and counts light pixels to check how corners
 * are rounded.
 */
import { expect, test } from 'vitest';
import { readQrCode } from '../../../test/fixtures/read-qr-code.ts';
import { liveQueueQrBitmap } from './live-queue-qr-bitmap.ts';

/**
 * 319 characters, to get a much larger code than the short links.
 */
const LONG = `https://${'karaoke.'.repeat(30)}example:8443/singer/#invite=${'Aa0_'.repeat(10)}xyz`;

test.each([
  ['https://a.example', 'day', 33],
  ['https://a.example', 'night', 33],
  ['https://sing.nettlewick.example:8443/singer/#invite=HIUAxrPmD-P5svKXuYeNQluhBYuPaDopeaqMKV8Wggo', 'day', 49],
  [LONG, 'night', 77],
] as const)('another library reads %s by %s', (link, theme, modules) => {
  const { width, pixels } = liveQueueQrBitmap(link, theme);
  // Each module is 8 pixels wide, so 33 modules give 264.
  expect(width).toBe(modules * 8);
  expect([...pixels.subarray(0, 4)]).toEqual([0xf3, 0xff, 0xff, 0xff]);
  const seen = new Uint8ClampedArray(pixels);
  // Swaps the first and third byte of each pixel in the copy, from BGRA to RGBA.
  for (let at = 0; at < seen.length; at += 4) seen.subarray(at, at + 3).reverse();
  expect(readQrCode(seen, width, width)).toBe(link);
});

test('bars and finders are rounded by whole pixels', () => {
  const { width, pixels } = liveQueueQrBitmap('https://a.example', 'day');
  const isInk = (x: number, y: number) => pixels[(y * width + x) * 4 + 2] === 0x13;
  const inkOf = (left: number, top: number, across: number) =>
    Array.from({ length: across * across }, (_, at) => isInk(left + (at % across), top + Math.floor(at / across)));
  // The finder starts after a margin of 4 modules (32 pixels) and spans 7 (56 pixels).
  const finder = inkOf(32, 32, 56);
  expect([...finder.slice(0, 6)]).toEqual([false, false, false, false, true, true]);
  expect(finder.slice(0, 56 * 8).filter((dark) => !dark)).toHaveLength(16);
  expect(inkOf(48, 48, 24).filter((dark) => !dark)).toHaveLength(4);
  // Even the largest QR code holds only 2,953 bytes.
  expect(() => liveQueueQrBitmap('x'.repeat(3000), 'day')).toThrow();
});

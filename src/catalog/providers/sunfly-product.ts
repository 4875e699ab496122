/*
 * Turns what the Sunfly Store sends into plain products and details. Products come first, from the
 * reply to a search; each is later the measure for its own page, whose structured data counts only
 * if it names the same sku, title and address. Both ways use the same functions for title and
 * address, so equal things compare as equal. A reply that doesn't fit throws, while a page that
 * doesn't match its product gives null.
 */
import { isWholeText } from '../../shared/control-characters.ts';
import { isRecord } from '../../shared/record.ts';
import { namesAddress, UnfitList } from './listed-song.ts';
import { attributeOf, elementsOf, readFragment, readPage, textIn } from './read-html.ts';

/** A single song in the Sunfly Store. */
export interface SunflyProduct {
  readonly id: number;
  readonly sku: string;
  readonly title: string;
  /** Its own page. */
  readonly url: string;
}

/** What only the page of a product says. */
export interface SunflyDetail {
  readonly artist: string | null;
  readonly durationSeconds: number | null;
  readonly language: string | null;
}

const MOST_PRODUCTS = 5;
const SKU = /^SF\d{4,12}$/;
const OTHER_THINGS = new Set([
  ...['album', 'albums', 'compilation', 'compilations', 'pack', 'packs', 'merch', 'merchandise'],
  ...['backing-only', 'backing-tracks-only'],
]);

/** Null: it leads elsewhere than to a song of the store. */
function productPage(origin: string, value: unknown): string | null {
  const url = typeof value === 'string' && value.length <= 1024 ? URL.parse(value) : null;
  // `origin` must be written as URL.origin writes it, without a slash at the end, or no address
  // fits.
  const isBare = url?.origin === origin && !url.username && !url.password && !url.search && !url.hash;
  // Encoded slashes, backslashes and dots stay encoded in the pathname, and the pattern below
  // would take them for part of a name, since it allows the percent sign.
  if (!isBare || /%(2f|5c|2e)/i.test(url.pathname)) return null;
  // Exactly three segments and a closing slash: "/karaoke/some-artist/some-song/" fits,
  // "/karaoke/some-song/" doesn't.
  return /^\/(karaoke|custom-discs)\/[\w%-]+\/[\w%-]+\/$/i.test(url.pathname) ? url.href : null;
}

/** What isn't a song is left out; a damaged reply is refused as a whole. */
export function parseProducts(origin: string, reply: unknown, wantedSku: string | null): readonly SunflyProduct[] {
  if (!Array.isArray(reply) || reply.length > MOST_PRODUCTS) throw new UnfitList('No list.');
  // Null becomes an empty list, which flatMap drops.
  const products = reply.flatMap((entry) => productIn(origin, entry, wantedSku) ?? []);
  if (new Set(products.map(({ id }) => id)).size < products.length) throw new UnfitList('A song twice.');
  return products;
}

function productIn(origin: string, entry: unknown, wantedSku: string | null): SunflyProduct | null {
  const { id, type, categories, grouped_products: group, parent, sku, name, permalink } = isRecord(entry) ? entry : {};
  // Each entry must have these fields, whether it is a song or not. If a sku was asked for, an
  // entry with another one refuses the whole reply.
  const isWhole =
    Number.isSafeInteger(id) &&
    Number(id) > 0 &&
    typeof type === 'string' &&
    Array.isArray(categories) &&
    Array.isArray(group) &&
    (wantedSku === null || sku === wantedSku) &&
    categories.every((category) => isRecord(category) && typeof category.slug === 'string');
  if (!isWhole) throw new UnfitList('A damaged product.');
  const slugs = categories.map(({ slug }) => slug);
  // One wrong category is enough to leave a product out: "songs", "karaoke" and "packs" together
  // are no single song.
  const isSong =
    type === 'variable' &&
    group.length === 0 &&
    parent === 0 &&
    slugs.includes('songs') &&
    slugs.includes('karaoke') &&
    !slugs.some((slug) => OTHER_THINGS.has(slug));
  if (!isSong || typeof sku !== 'string' || !SKU.test(sku)) return null;
  const title = titleIn(name);
  const url = productPage(origin, permalink);
  // By now the entry counts as a song, so a bad title or address is damage and no reason to skip
  // it quietly.
  if (title === null || url === null) throw new UnfitList('A damaged song.');
  return { id: Number(id), sku, title, url };
}

function titleIn(name: unknown): string | null {
  if (!isStoreText(name, 1024) || /[<>]/.test(name)) return null;
  // The text is checked again after it was read as HTML, because reading can change it. The raw
  // name may be longer than the title, 1024 against 512.
  const title = textIn(readFragment(name), '').trim();
  return isStoreText(title, 512) ? title : null;
}

function isStoreText(value: unknown, longest: number): value is string {
  return isWholeText(value, longest) && !namesAddress(value);
}

/** Null: the page says nothing that can be believed. */
export function parseDetail(origin: string, html: string, product: SunflyProduct): SunflyDetail | null {
  const blocks = elementsOf(readPage(html), 'script').filter(
    (script) => attributeOf(script, 'type')?.toLowerCase() === 'application/ld+json',
  );
  if (blocks.length > 20) return null;
  // The recordings of all blocks are pooled. A second one makes it unclear which is meant, so the
  // page then says nothing, even if the first one fits. Without any, the comparison of the sku
  // fails.
  const [recording, another] = blocks.flatMap((block) => recordingsIn(parsedOrNull(textIn(block, '')), 0));
  const isRight =
    recording?.sku === product.sku &&
    titleIn(recording.name) === product.title &&
    productPage(origin, recording.url) === product.url;
  if (!isRight || another) return null;
  const { byArtist, duration, inLanguage: language } = recording;
  // Each fact stands for itself: an unreadable duration doesn't cost the artist.
  return {
    artist: artistsIn(byArtist),
    durationSeconds: secondsIn(duration),
    language: isStoreText(language, 80) ? language : null,
  };
}

function parsedOrNull(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // A broken block counts as one without recordings, and the other blocks are still read.
    return null;
  }
}

function recordingsIn(value: unknown, depth: number): readonly Readonly<Record<string, unknown>>[] {
  if (depth > 5) return [];
  if (Array.isArray(value)) return value.length > 100 ? [] : value.flatMap((entry) => recordingsIn(entry, depth + 1));
  if (!isRecord(value)) return [];
  const types = [value['@type']].flat();
  // What has been found isn't searched further, so a recording inside it doesn't count as another.
  if (types.includes('Product') && types.includes('MusicRecording')) return [value];
  return recordingsIn(value['@graph'] ?? null, depth + 1);
}

function artistsIn(value: unknown): string | null {
  // Takes one artist or a list. "One" and "Two" become "One & Two", but a single unfit name makes
  // the whole result null, since a shortened list would name the wrong artists.
  const artists = [value].flat();
  const names = artists.map((artist) => (isRecord(artist) ? artist.name : null));
  const all = names.join(' & ');
  const isWhole = names.length >= 1 && names.length <= 10 && names.every((name) => isStoreText(name, 256));
  return isWhole && isStoreText(all, 512) ? all : null;
}

/** "PT3M45S". */
function secondsIn(value: unknown): number | null {
  const [, hours, minutes, seconds] =
    /^PT(?:(\d\d?)H)?(?:(\d\d?)M)?(?:(\d\d?(?:\.\d{1,3})?)S)?$/.exec(typeof value === 'string' ? value : '') ?? [];
  // "PT" alone fits the pattern, but has no part.
  if (hours === undefined && minutes === undefined && seconds === undefined) return null;
  const [hour, minute, second] = [hours, minutes, seconds].map((part) => Number(part ?? 0)) as [number, number, number];
  // "PT3M45S" gives 3 * 60 + 45 = 225. "PT90S" is refused, as minutes and seconds must stay below
  // 60.
  return hour <= 12 && minute < 60 && second < 60 ? hour * 3600 + minute * 60 + second : null;
}

import type { LibraryVersion, StreamingSource } from '../songs/library-version.ts';

/** The form in which words are looked for: letter case, accents and the shape of an apostrophe don't matter. */
export function foldSearchText(text: string): string {
  if (!/[^\n -~]/.test(text)) return text.toLowerCase();
  return text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .replace(/[\u2018\u2019\u02bc]/g, "'")
    .toLowerCase()
    .replaceAll('ı', 'i');
}

/** Each word has to be found, wherever it stands. */
export function searchTerms(query: string): readonly string[] {
  return foldSearchText(query)
    .split(/\s+/)
    .filter((term) => term !== '');
}

interface SearchableSong {
  readonly fileName: string;
  readonly text: string;
}

const remembered = new WeakMap<LibraryVersion, SearchableSong>();

/** Everything that a song can be found by but the host's tags, folded once for each record: one line a field. */
export function searchableText(version: LibraryVersion, fileName: string): string {
  const known = remembered.get(version);
  if (known?.fileName === fileName) return known.text;
  const { title, artist, djCode = '', trackNumber = '', source, metadataFields = [] } = version;
  const fields = [title, artist, fileName, djCode, trackNumber];
  if (source) fields.push(source.provider, karaFunCatalogNumber(source) ?? '');
  for (const { value } of metadataFields) fields.push(value);
  const text = foldSearchText(fields.join('\n'));
  remembered.set(version, { fileName, text });
  return text;
}

/** The number that a recording of KaraFun's main catalog is known by. */
export function karaFunCatalogNumber(source: StreamingSource | undefined): string | null {
  return source?.provider === 'karafun' && source.catalog === 'catalog' ? `KV-${source.songId}` : null;
}

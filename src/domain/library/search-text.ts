import type { LibraryVersion, StreamingSource } from '../songs/library-version.ts';

/** The form in which words are looked for: letter case, accents and the shape of an apostrophe don't matter. */
export function foldSearchText(text: string): string {
  return text.replace(/[^\n -~]+/g, plainLetters).toLowerCase();
}

function plainLetters(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .replace(/[\u2018\u2019\u02bc]/g, "'")
    .replaceAll('ı', 'i');
}

/** Each word has to be found, wherever it stands. */
export function searchTerms(query: string): readonly string[] {
  return foldSearchText(query)
    .split(/\s+/)
    .filter((term) => term !== '');
}

/** File names by version id. */
export type FileNames = Readonly<Record<string, unknown>>;

interface SearchableSong {
  readonly fileName: string;
  readonly withTags: boolean;
  readonly text: string;
}

const songs = new WeakMap<LibraryVersion, SearchableSong>();

/** Everything that a song can be found by, folded: one line a field. */
function searchableText(version: LibraryVersion, fileNames: FileNames, withTags: boolean): string {
  const name = fileNames[version.id];
  const fileName = typeof name === 'string' ? name : '';
  const known = songs.get(version);
  if (known?.fileName === fileName && known.withTags === withTags) return known.text;
  const { title, artist, djCode = '', trackNumber = '', source, metadataFields = [], hostAnnotations } = version;
  const fields = [title, artist, fileName, djCode, trackNumber];
  if (source) fields.push(source.provider, karaFunCatalogNumber(source) ?? '');
  else if (withTags && hostAnnotations) fields.push(...hostAnnotations.tags);
  for (const { value } of metadataFields) fields.push(value);
  const text = foldSearchText(fields.join('\n'));
  songs.set(version, { fileName, withTags, text });
  return text;
}

interface SearchableLibrary {
  readonly fileNames: FileNames;
  readonly withTags: boolean;
  readonly texts: readonly string[];
}

const libraries = new WeakMap<readonly LibraryVersion[], SearchableLibrary>();

/** The texts of a whole library, which is looked through at every key press. */
export function searchableTexts(
  versions: readonly LibraryVersion[],
  fileNames: FileNames,
  withTags: boolean,
): readonly string[] {
  const known = libraries.get(versions);
  if (known?.fileNames === fileNames && known.withTags === withTags) return known.texts;
  const texts = versions.map((version) => searchableText(version, fileNames, withTags));
  libraries.set(versions, { fileNames, withTags, texts });
  return texts;
}

/** The number that a recording of KaraFun's main catalog is known by. */
export function karaFunCatalogNumber(source: StreamingSource | undefined): string | null {
  return source?.provider === 'karafun' && source.catalog === 'catalog' ? `KV-${source.songId}` : null;
}

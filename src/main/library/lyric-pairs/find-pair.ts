/*
 * Works out which audio and lyric files belong together when the host has chosen one of them.
 * Files belong together when they lie in one folder and their names are equal up to the last dot,
 * regardless of case. `hasLrcLyrics` tells the two kinds of pair apart, and the finder for that
 * kind then gives the paths or refuses whatever is missing or ambiguous.
 */
import { lstat, readdir } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { Refusal } from '../../../shared/refusal.ts';

const MIB = 1024 * 1024;
export const AUDIO_LIMIT = 256 * MIB;
export const CDG_LIMIT = 32 * MIB;
export const LRC_LIMIT = MIB;

/** The audio files that LRC lyrics can belong to, each with the container in which ffmpeg expects it. */
export const AUDIO_CONTAINERS: ReadonlyMap<string, string> = new Map([
  ['.mp3', 'mp3'],
  ['.wav', 'wav'],
  ['.flac', 'flac'],
  ['.m4a', 'mov'],
  ['.aac', 'aac'],
  ['.ogg', 'ogg'],
  ['.opus', 'ogg'],
]);

/** Without their dots, as file dialogs want them. */
export const LYRIC_FILE_EXTENSIONS: readonly string[] = [
  'cdg',
  'lrc',
  'zip',
  ...Array.from(AUDIO_CONTAINERS.keys(), (extension) => extension.slice(1)),
];

export interface LyricPair {
  readonly audio: string;
  readonly lyrics: string;
}

/** Whether the lyrics of a chosen file are LRC. */
export async function hasLrcLyrics(selected: string): Promise<boolean> {
  const extension = extensionOf(selected);
  // An MP3 can belong to either kind, so only there the folder has to be read. Any other extension
  // decides by itself, and a CDG or ZIP gives false.
  if (extension !== '.mp3') return extension === '.lrc' || AUDIO_CONTAINERS.has(extension);
  const found = (await matchingSiblings(selected)).map(extensionOf);
  if (found.includes('.lrc') && found.includes('.cdg')) {
    throw new Refusal('This MP3 has both LRC and CDG lyrics. Select the lyric file you want to import.');
  }
  return found.includes('.lrc');
}

export async function findLrcPair(selected: string): Promise<LyricPair> {
  const chosen = extensionOf(selected);
  const siblings = await matchingSiblings(selected);
  const [lyrics, ...otherLyrics] = siblings.filter((name) => extensionOf(name) === '.lrc');
  // A chosen LRC accepts any known audio, a chosen audio file only its own extension. Beside
  // `song.mp3` and `song.flac`, choosing `song.lrc` is refused as ambiguous, while choosing
  // `song.flac` settles it.
  const [audio, ...otherAudio] = siblings.filter((name) =>
    chosen === '.lrc' ? AUDIO_CONTAINERS.has(extensionOf(name)) : extensionOf(name) === chosen,
  );
  if (lyrics === undefined || otherLyrics.length > 0 || audio === undefined) {
    throw new Refusal('Place a unique LRC and a matching audio file with the same name in the same folder.');
  }
  // Can also happen after choosing an audio file, where a folder holds both `Song.mp3` and
  // `song.MP3`.
  if (otherAudio.length > 0) {
    throw new Refusal(
      'More than one matching audio file was found. Select the specific audio file or move the duplicates.',
    );
  }
  return { audio: join(dirname(selected), audio), lyrics: join(dirname(selected), lyrics) };
}

export async function findCdgPair(selected: string): Promise<LyricPair> {
  if (!['.mp3', '.cdg'].includes(extensionOf(selected))) throw new Refusal('Choose a CDG, MP3 or ZIP file.');
  const siblings = await matchingSiblings(selected);
  // Takes the name from the folder's listing, so the path keeps the spelling on the drive even if
  // it differs in case.
  const pathOf = (extension: string) => {
    const [name, ...others] = siblings.filter((sibling) => extensionOf(sibling) === extension);
    if (name === undefined || others.length > 0) {
      throw new Refusal('A unique MP3 and CDG with the same name must be in the same folder.');
    }
    return join(dirname(selected), name);
  };
  const pair = { audio: pathOf('.mp3'), lyrics: pathOf('.cdg') };
  // Checked only once both are found, so a missing partner is reported before a wrong size.
  if (!(await isFileWithin(pair.audio, AUDIO_LIMIT)) || !(await isFileWithin(pair.lyrics, CDG_LIMIT))) {
    throw new Refusal('The pair must contain regular files within the import size limits.');
  }
  return pair;
}

/** The files of its folder that have the name of the chosen one, itself included, whatever their kinds. */
async function matchingSiblings(selected: string): Promise<readonly string[]> {
  const stem = stemOf(basename(selected));
  return (await readdir(dirname(selected))).filter((name) => stemOf(name) === stem);
}

async function isFileWithin(path: string, limit: number): Promise<boolean> {
  // `lstat` doesn't follow links, so a symbolic link is no regular file here.
  const status = await lstat(path);
  return status.isFile() && status.size >= 1 && status.size <= limit;
}

/** Quick: a folder can hold tens of thousands of files, and is searched for each pair. */
function stemOf(name: string): string {
  const dot = name.lastIndexOf('.');
  // A dot at the start begins no extension, in agreement with `extname`: `.mp3` stays whole, while
  // `Song.v2.mp3` gives `song.v2`.
  return (dot > 0 ? name.slice(0, dot) : name).toLowerCase();
}

export function extensionOf(path: string): string {
  return extname(path).toLowerCase();
}

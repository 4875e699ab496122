import { isOneOf } from './admissible.ts';

/**
 * Where songs come from, in the order every list of sources keeps. Of a new one, stored preferences take the first value
 * from `default-settings.ts`. Guests' phones have to know it, too: the relay gets the new pages before any host gets the
 * release.
 */
export const SOURCE_IDS = ['local', 'karaokenerds', 'youtube', 'karafun', 'partytyme', 'sunfly', 'stingray'] as const;
export type SourceId = (typeof SOURCE_IDS)[number];

export const APPEARANCES = ['system', 'night', 'day'] as const;
export type Appearance = (typeof APPEARANCES)[number];

export const ACCENT_COLORS = ['blue', 'pink', 'purple'] as const;
export type AccentColor = (typeof ACCENT_COLORS)[number];

/** `stack` is a font-family value; null keeps the page's own font. */
export const APPEARANCE_FONTS = [
  { id: 'default', label: 'Melvane Default', stack: null },
  { id: 'system-sans', label: 'System Sans', stack: 'system-ui, sans-serif' },
  { id: 'serif', label: 'Serif', stack: 'Georgia, "Times New Roman", serif' },
  { id: 'monospace', label: 'Monospace', stack: 'ui-monospace, "Cascadia Mono", Consolas, monospace' },
] as const;
export type AppearanceFont = (typeof APPEARANCE_FONTS)[number]['id'];

export const LOGO_POSITIONS = [
  { id: 'classic', label: 'Centered during interlude' },
  { id: 'top-left', label: 'Top left' },
  { id: 'top-right', label: 'Top right' },
  { id: 'bottom-left', label: 'Bottom left' },
  { id: 'bottom-right', label: 'Bottom right' },
] as const;
export type LogoPosition = (typeof LOGO_POSITIONS)[number]['id'];

export const DESKTOP_UPDATE_MODES = ['notify', 'install', 'download', 'off'] as const;
export type DesktopUpdateMode = (typeof DESKTOP_UPDATE_MODES)[number];

export const QUEUE_DISPLAY_CONTENTS = ['rotation', 'all-singers'] as const;
export type QueueDisplayContent = (typeof QUEUE_DISPLAY_CONTENTS)[number];

export const BANNER_POSITIONS = ['top', 'bottom'] as const;
export type BannerPosition = (typeof BANNER_POSITIONS)[number];

export const ROTATION_MODES = ['singer', 'fifo'] as const;
export type RotationMode = (typeof ROTATION_MODES)[number];

export const METADATA_FORMATS = ['artist-title', 'title-artist', 'filename'] as const;
export type MetadataFormat = (typeof METADATA_FORMATS)[number];

export const LYRIC_BACKDROPS = ['default', 'none', 'custom'] as const;
export type LyricBackdrop = (typeof LYRIC_BACKDROPS)[number];

export const YOUTUBE_SEARCH_MODES = ['karaoke-channels', 'approved-channels'] as const;
export type YouTubeSearchMode = (typeof YOUTUBE_SEARCH_MODES)[number];

export const DEFAULT_BUMPER_TRACK = 'builtin-zen';
/** Built-in tracks of earlier releases; a host who had chosen one gets the default track. */
export const RETIRED_BUMPER_TRACKS: readonly string[] = ['builtin-ambient', 'builtin-sunset', 'builtin-lounge'];

export const isAppearanceFont = isOneOf(APPEARANCE_FONTS.map((font) => font.id));
export const isLogoPosition = isOneOf(LOGO_POSITIONS.map((position) => position.id));
export const isDesktopUpdateMode = isOneOf(DESKTOP_UPDATE_MODES);
export const isQueueDisplayContent = isOneOf(QUEUE_DISPLAY_CONTENTS);

/** The next colour in the circle; anything that is no accent colour starts it again. */
export function nextAccentColor(current: string): AccentColor {
  const colors: readonly string[] = ACCENT_COLORS;
  return ACCENT_COLORS[colors.indexOf(current) + 1] ?? ACCENT_COLORS[0];
}

export function appearanceFontStack(id: AppearanceFont): string | null {
  return APPEARANCE_FONTS.find((font) => font.id === id)?.stack ?? null;
}

/** The square of light and dark that a QR encoder gives. */
export interface QrModules {
  readonly size: number;
  /** Whether it is dark. */
  get(column: number, row: number): boolean;
}

export interface QrTile {
  /** All in modules, the quiet zone included. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly radius: number;
  /** Painted in the colour of the paper. */
  readonly paper?: true;
}

export interface QrArtLayout {
  /** Modules across, the quiet zone included. */
  readonly size: number;
  /** In the order in which they are painted. */
  readonly tiles: readonly QrTile[];
  readonly ink: string;
}

export type QrTheme = keyof typeof INK;

const QUIET_ZONE = 4;
export const PAPER = '#FFFFF3';
const INK = { day: '#131457', night: '#090E18' } as const;

const FINDER_SIZE = 7;

/** Our one way to draw a QR code: runs of dark modules are rounded bars, the finders nested squares. */
export function qrArt(modules: QrModules, theme: QrTheme): QrArtLayout {
  const { size } = modules;
  const far = size - FINDER_SIZE;
  const isFinder = (x: number, y: number) =>
    (x < FINDER_SIZE && (y < FINDER_SIZE || y >= far)) || (x >= far && y < FINDER_SIZE);
  const tiles: QrTile[] = [];
  for (let y = 0; y < size; y++) {
    for (let x = 0, start = 0; x <= size; x++) {
      if (x < size && modules.get(x, y) && !isFinder(x, y)) continue;
      if (x > start) tiles.push(tile(start, y, x - start, 1, 0.32));
      start = x + 1;
    }
  }
  for (const [x, y] of [
    [0, 0],
    [far, 0],
    [0, far],
  ] as const) {
    tiles.push(
      tile(x, y, 7, 7, 0.8),
      { ...tile(x + 1, y + 1, 5, 5, 0.45), paper: true },
      tile(x + 2, y + 2, 3, 3, 0.4),
    );
  }
  return { size: size + 2 * QUIET_ZONE, tiles, ink: INK[theme] };
}

function tile(column: number, row: number, width: number, height: number, radius: number): QrTile {
  return { x: column + QUIET_ZONE, y: row + QUIET_ZONE, width, height, radius };
}

/**
 * Lists producers of karaoke recordings and finds one by loosely written text. Each brand's code,
 * name and aliases are reduced to keys in one map when the module loads, and karaokeBrand reduces
 * its argument in the same way before it looks there. A brand can therefore be found only by texts
 * in this list, give or take case, spaces and punctuation.
 */
export interface KaraokeBrand {
  /** Upper-case letters and digits. */
  readonly code: string;
  readonly name: string;
  /**
   * Other texts to be found by. One that differs from the code or name only in case, spaces or
   * punctuation has the same key.
   */
  readonly aliases: readonly string[];
  /**
   * "community": its recordings come with the Karaoke Nerds catalog. "playback": played with the host's subscription.
   * "catalog": searched, not played. Absent: only recognised.
   */
  readonly integration?: 'community' | 'playback' | 'catalog';
}

/** Producers of karaoke recordings. */
export const KARAOKE_BRANDS: readonly KaraokeBrand[] = [
  { code: 'TRNW', name: 'Tarnwick', aliases: ['Tarnwick'], integration: 'community' },
  { code: 'KV', name: 'KaraFun', aliases: ['Karaoke Version', 'KFUN', 'KFUN-C'], integration: 'playback' },
  { code: 'SR', name: 'Stingray Karaoke', aliases: ['Stingray'], integration: 'catalog' },
  { code: 'CK', name: 'Capital Karaoke', aliases: [] },
  { code: 'JAG', name: 'JAG Karaoke', aliases: [] },
  { code: 'SOFKG', name: 'Sofa King', aliases: ['Sofa King Karaoke'] },
  { code: 'ZM', name: 'Zoom', aliases: ['Zoom Karaoke'] },
  { code: 'SF', name: 'Sunfly', aliases: ['Sunfly Karaoke', 'Sunfly Store'], integration: 'catalog' },
  { code: 'PT', name: 'Party Tyme', aliases: ['Party Tyme Karaoke', 'PTK'], integration: 'playback' },
  { code: 'VEVO', name: 'Karaoke Cloud', aliases: ['Karaoke Cloud VEVO'] },
  { code: 'MR', name: 'Mr. Entertainer', aliases: ['Mr Entertainer', 'Mr. Entertainer Karaoke'] },
  { code: 'SK', name: 'Sing King', aliases: ['Sing King Karaoke'] },
  { code: 'VS', name: 'Vocal Star', aliases: ['Vocal Star Karaoke'] },
  { code: 'EK', name: 'Easy Karaoke', aliases: [] },
  { code: 'KTBA', name: 'Keep The Best Alive', aliases: [] },
  { code: 'EDK', name: 'EdKara', aliases: [] },
  { code: 'PINOY', name: 'Pinoy Karaoke Battle', aliases: [] },
  { code: 'PINOYVT', name: 'Pinoy Videoke Tambayan', aliases: [] },
  { code: 'ANDRADE85', name: 'Andrade 85 Karaoke', aliases: [] },
  { code: 'KINGOFKAR', name: 'King Of Karaoke', aliases: [] },
  { code: 'REEKIES', name: 'Reekies Karaoke', aliases: [] },
  { code: 'MAGICMIC', name: 'Magic Mic Karaoke', aliases: [] },
];

/**
 * A brand may repeat a key of its own, as "Tarnwick" does. Two brands must not share one: the
 * later in the list would take it over.
 */
const brandsByKey: ReadonlyMap<string, KaraokeBrand> = new Map(
  KARAOKE_BRANDS.flatMap((brand) => [brand.code, brand.name, ...brand.aliases].map((text) => [brandKey(text), brand])),
);

/** The brand with this code, name or alias, however it is spaced and punctuated. */
export function karaokeBrand(text: string | null | undefined): KaraokeBrand | null {
  // Null, undefined and an empty text give null. So does a text without any Latin letter or digit,
  // since its key is empty and no brand has an empty key.
  return (text && brandsByKey.get(brandKey(text))) || null;
}

/**
 * "KFUN-C" becomes "kfunc" and "Mr. Entertainer" becomes "mrentertainer".
 */
function brandKey(text: string): string {
  // The order matters: NFKC turns full-width letters into plain ones and lower-casing makes them a
  // to z, before the last step removes everything else. An accented letter is removed, not
  // replaced by its plain form.
  return text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '');
}

import { DEFAULT_SINGER_BRANDING } from '../../../src/domain/settings/default-settings.ts';
import type { SingerBranding } from '../../../src/domain/settings/settings.ts';
import { fitToScreen } from './fit-to-screen.ts';

export interface BoardBrandingElements {
  /** Gets the logo's position and size as `data-logo-position` and `--display-logo-size`; null: this board has none. */
  readonly root: HTMLElement | null;
  readonly names: readonly HTMLElement[];
  readonly logos: readonly HTMLImageElement[];
  readonly banner: HTMLElement;
  readonly bannerText: HTMLElement;
}

export interface BoardBranding {
  /** What isn't given is as if the host had never chosen it. `logo` is a data URL. */
  update(branding: Partial<SingerBranding>, logo: string | null): void;
  dispose(): void;
}

const LONGEST_TIMER_MS = 2 ** 31 - 1;

/** Shows whose evening it is: the venue's name, its logo, and a banner that goes by itself when its time is over. */
export function createBoardBranding({ root, names, logos, banner, bannerText }: BoardBrandingElements): BoardBranding {
  let expiry: ReturnType<typeof setTimeout> | undefined;
  let disposed = false;
  let shownLogo: string | null | undefined;

  const showLogo = (address: string | null) => {
    for (const element of logos) {
      element.hidden = address === null;
      if (address === null) element.removeAttribute('src');
      else element.src = address;
    }
  };

  const showBanner = (wanted: boolean, expiresAt: string) => {
    const rest = expiresAt === '' ? Number.POSITIVE_INFINITY : Date.parse(expiresAt) - Date.now();
    banner.hidden = !(wanted && rest > 0);
    if (!banner.hidden && expiresAt !== '') {
      expiry = setTimeout(showBanner, Math.min(rest, LONGEST_TIMER_MS), wanted, expiresAt);
    }
  };

  return {
    update(branding, logo) {
      if (disposed) return;
      clearTimeout(expiry);
      const wanted = { ...DEFAULT_SINGER_BRANDING, ...branding };
      const name = wanted.melvaneName.trim().slice(0, 120) || DEFAULT_SINGER_BRANDING.melvaneName;
      for (const element of names) element.textContent = name;
      if (root) {
        root.dataset.logoPosition = wanted.displayLogoPosition;
        root.style.setProperty('--display-logo-size', `${Math.min(85, Math.max(10, wanted.displayLogoSize))}vw`);
      }
      // Reading an address of megabytes back from the element would take as long as setting it.
      if (logo !== shownLogo) {
        shownLogo = logo;
        if (logo === null) showLogo(null);
        else fitToScreen(logo, (address) => logo === shownLogo && showLogo(address));
      }
      const text = wanted.bannerText.slice(0, 1000);
      if (bannerText.textContent !== text) bannerText.textContent = text;
      banner.dataset.position = wanted.bannerPosition;
      showBanner(wanted.bannerEnabled && text.trim() !== '', wanted.bannerExpiresAt);
    },
    dispose() {
      disposed = true;
      clearTimeout(expiry);
    },
  };
}

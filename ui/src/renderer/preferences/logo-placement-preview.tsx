import type { CSSProperties } from 'react';
import type { LogoPosition } from '../../../../src/domain/settings/vocabularies.ts';
import styles from './logo-placement-preview.module.css';

interface LogoPlacementPreviewProps {
  readonly name: string;
  /** As a data URL; null: none is shown. */
  readonly logo: string | null;
  readonly position: LogoPosition;
  /** In percent of the screen's width. */
  readonly size: number;
}

/** A small picture of the singer display between songs. */
export function LogoPlacementPreview({ name, logo, position, size }: LogoPlacementPreviewProps) {
  return (
    <div
      className={styles.screen}
      role="img"
      aria-label="Singer screen logo placement preview"
      data-logo-position={logo ? position : undefined}
      style={{ '--logo-size': `${size}%` } as CSSProperties}
    >
      <span dir="auto">{name}</span>
      {logo && <img src={logo} alt="" />}
    </div>
  );
}

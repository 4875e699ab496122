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
  const isInCorner = position !== 'classic';
  return (
    <div
      className={styles.screen}
      role="img"
      aria-label="Singer screen logo placement preview"
      data-logo-position={position}
      style={{ '--logo-size': `${size}cqw` } as CSSProperties}
    >
      <span className={styles.venue} dir="auto">
        {name}
      </span>
      {logo && isInCorner && <img className={styles.corner} src={logo} alt="" />}
      <div className={styles.middle}>
        {logo && !isInCorner && <img src={logo} alt="" />}
        <strong dir="auto">{name}</strong>
        Ready for the next singer
      </div>
    </div>
  );
}

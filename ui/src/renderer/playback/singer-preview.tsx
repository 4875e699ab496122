import { useEffect, useState } from 'react';
import type { SingerPreviewFrame } from '../../../../src/bridges/singer-preview.ts';
import { IconButton } from '../../components/button.tsx';
import { Spinner } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { PreviewPicture } from './preview-picture.tsx';
import styles from './singer-preview.module.css';

/** What the singer display shows now. */
export function SingerPreview() {
  const { bridge, runAction } = useHost();
  const [frame, setFrame] = useState<SingerPreviewFrame | null>(null);
  useEffect(() => {
    let isNewer = false;
    const unsubscribe = bridge.onSingerPreview((next) => {
      isNewer = true;
      setFrame(next);
    });
    bridge.getSingerPreview().then(
      (current) => isNewer || setFrame(current),
      () => {},
    );
    return () => {
      isNewer = true;
      unsubscribe();
    };
  }, [bridge]);
  return (
    <section className={styles.preview} aria-label="Singer preview">
      <header className={styles.head}>
        Singer Preview
        <IconButton
          icon="display"
          label="Open singer display from preview"
          onClick={() => runAction(bridge.openDisplay, null)}
        />
      </header>
      <div className={styles.screen}>
        {frame ? (
          <PreviewPicture frame={frame} />
        ) : (
          <p>
            <Spinner />
            Preparing preview…
          </p>
        )}
      </div>
    </section>
  );
}

/*
 * Draws the pushed frames of the singer display on a canvas and shows a spinner while there is
 * none. One effect owns the picture, the subscription and the first request, and ends them
 * together. React state holds only whether a picture exists; the frames themselves go straight to
 * the canvas.
 */
import { useEffect, useRef, useState } from 'react';
import type { SingerPreviewFrame } from '../../../../src/bridges/singer-preview.ts';
import { IconButton } from '../../components/button.tsx';
import { Spinner } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { createPreviewPicture } from './preview-picture.ts';
import styles from './singer-preview.module.css';

/** What the singer display shows now. */
export function SingerPreview() {
  const { bridge, runAction } = useHost();
  const canvas = useRef<HTMLCanvasElement>(null);
  const [hasPicture, setHasPicture] = useState(false);
  useEffect(() => {
    if (!canvas.current) return;
    const picture = createPreviewPicture(canvas.current);
    // The pictures go past React: it would draw the page twice for each.
    const show = (frame: SingerPreviewFrame | null) => {
      // A null frame hides the canvas and brings the spinner back; nothing is drawn for it.
      setHasPicture(frame !== null);
      if (frame) picture.show(frame);
    };
    let isNewer = false;
    // Subscribing comes before asking, so no push is missed in between. A push sets isNewer, and
    // an older answer that arrives afterwards is dropped.
    const unsubscribe = bridge.onSingerPreview((next) => {
      isNewer = true;
      show(next);
    });
    bridge.getSingerPreview().then(
      (current) => isNewer || show(current),
      () => {},
    );
    return () => {
      // An answer still under way at cleanup is dropped too; otherwise it would draw on a picture
      // that has ended.
      isNewer = true;
      unsubscribe();
      picture.end();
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
        <canvas ref={canvas} hidden={!hasPicture} role="img" aria-label="Live singer display preview" />
        {!hasPicture && (
          <p>
            <Spinner />
            Preparing preview…
          </p>
        )}
      </div>
    </section>
  );
}

/*
 * Puts together the column with the singers' preview and the rotation, from the settings for
 * visible panels and the preview's place. The bar between them appears only if both are shown.
 */
import type { HostVisiblePanels } from '../../../../src/domain/settings/host-layout.ts';
import { useHostState } from '../host/host.ts';
import { SingerPreview } from '../playback/singer-preview.tsx';
import { SingerRotation } from '../show/singer-rotation.tsx';
import { PanelSeparator } from './panel-separator.tsx';
import styles from './queue-aside.module.css';

export const isAsideShown = (panels: HostVisiblePanels): boolean => panels.queue || panels.preview;

/** The rotation and what the singers see, one above the other. */
export function QueueAside() {
  const panels = useHostState((state) => state.settings.hostVisiblePanels);
  const previewBelow = useHostState((state) => state.settings.hostPreviewPosition === 'below');
  const preview = panels.preview && (
    <div key="preview" className={panels.queue ? styles.preview : styles.onlyPreview}>
      <SingerPreview />
    </div>
  );
  // With the preview below, moving the bar up makes it larger, hence the reverse.
  const separator = preview && panels.queue && (
    <PanelSeparator
      key="separator"
      label="Resize Singer Preview"
      panel="preview"
      orientation="horizontal"
      reverse={previewBelow}
    />
  );
  // Hidden parts are false and draw nothing. The keys let React move the parts when the order
  // turns, instead of building the preview and the rotation anew.
  const parts = [preview, separator, panels.queue && <SingerRotation key="rotation" />];
  return (
    <aside className={styles.aside} aria-label={panels.queue ? 'Singer rotation' : 'Singer preview'}>
      <div className={styles.parts}>{previewBelow ? parts.toReversed() : parts}</div>
    </aside>
  );
}

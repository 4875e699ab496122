import '@fontsource-variable/nunito-sans';
import '../tokens.css';
import '../window-bridges.ts';
import { createRoot } from 'react-dom/client';
import styles from './main.module.css';

function Placeholder() {
  return (
    <main className={styles.placeholder}>
      <svg className={styles.logo} viewBox="0 0 32 32" aria-hidden="true">
        <g fill="var(--accent)">
          <rect x="1.5" y="4" width="4.4" height="24" rx="2.2" />
          <rect x="7.65" y="6" width="4.4" height="11.5" rx="2.2" />
          <rect x="13.8" y="12" width="4.4" height="11.5" rx="2.2" />
        </g>
        <g fill="var(--text)">
          <rect x="19.95" y="6" width="4.4" height="11.5" rx="2.2" />
          <rect x="26.1" y="4" width="4.4" height="24" rx="2.2" />
        </g>
      </svg>
      <h1 className={styles.name}>Tarnwick Karaoke</h1>
    </main>
  );
}

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element.');
createRoot(root).render(<Placeholder />);
void qmr.appReady();

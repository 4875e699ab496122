// node test/host-page/photograph.ts picture.png [--show=large] [--size=850x900] [--settings='{"appearance":"day"}']
import { parseArgs } from 'node:util';
import { openHostPage } from './open-host-page.ts';

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    show: { type: 'string', default: 'small' },
    size: { type: 'string', default: '1440x900' },
    settings: { type: 'string', default: '{}' },
  },
});
/**
 * Only an absent part takes its default: `--size=850` gives 850 by 900, and 850x900 gives both.
 */
const [width = 1440, height = 900] = values.size.split('x').map(Number);
/**
 * Any other value, a misspelt one included, ends up as the small show.
 */
const show = values.show === 'large' || values.show === 'empty' ? values.show : 'small';
const { page, close } = await openHostPage({ show, settings: JSON.parse(values.settings), width, height });
// The host page is closed even when the screenshot fails, and the error still comes through.
try {
  const [path = 'host-page.png'] = positionals;
  await page.screenshot({ path: path.endsWith('.png') ? (path as `${string}.png`) : `${path}.png` });
} finally {
  await close();
}

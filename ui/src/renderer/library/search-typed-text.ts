import { follow } from '../../components/live-record.ts';
import type { Host } from '../host/host.ts';
import { searchFor } from './browse-library.ts';

/**
 * In a large library a search takes longer than a typed letter may take to show: the letter is drawn first, and the search
 * comes right after that picture. Whoever turns to the results meanwhile finds the new ones.
 */
export function searchTypedText(host: Host): void {
  follow(
    host.state,
    ({ typedText }) => [typedText],
    ([text]) => {
      if (text === null) return;
      const search = () => searchFor(host, text);
      const turn = ({ target }: Event) => target instanceof HTMLInputElement || search();
      let afterPicture: ReturnType<typeof setTimeout> | undefined;
      const picture = requestAnimationFrame(() => {
        afterPicture = setTimeout(search);
      });
      document.addEventListener('keydown', turn, true);
      document.addEventListener('pointerdown', turn, true);
      return () => {
        cancelAnimationFrame(picture);
        clearTimeout(afterPicture);
        document.removeEventListener('keydown', turn, true);
        document.removeEventListener('pointerdown', turn, true);
      };
    },
  );
}

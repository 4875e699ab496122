import { useEffect, useRef, useState } from 'react';
import type { PageBridge } from '../host/page-bridge.ts';

export interface DisplayLogo {
  /** As a data URL; null: there is none. */
  readonly image: string | null;
  readonly busy: boolean;
  /** What went wrong last; empty: nothing. */
  readonly failure: string;
  choose(): Promise<void>;
  remove(): Promise<void>;
}

/** The singer display's logo, which is chosen and removed at once, apart from the preferences. */
export function useDisplayLogo({
  getDisplayLogo,
  onDisplayLogo,
  chooseDisplayLogo,
  clearDisplayLogo,
}: PageBridge): DisplayLogo {
  const [image, setImage] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');
  /** Rises with each question and each push: a reply counts only while nothing newer is there. */
  const newest = useRef(0);

  useEffect(() => {
    const end = onDisplayLogo((logo) => {
      newest.current += 1;
      setImage(logo);
    });
    newest.current += 1;
    const own = newest.current;
    getDisplayLogo().then(
      (logo) => own === newest.current && setImage(logo),
      () => own === newest.current && setFailure('Could not load the logo preview.'),
    );
    return () => {
      newest.current += 1;
      end();
    };
  }, [getDisplayLogo, onDisplayLogo]);

  /** The operation answers false when the host changed their mind. */
  const act = async (operation: () => Promise<boolean>) => {
    setBusy(true);
    setFailure('');
    try {
      if (!(await operation())) return;
      newest.current += 1;
      const own = newest.current;
      const logo = await getDisplayLogo();
      if (own === newest.current) setImage(logo);
    } catch {
      setFailure('Could not update the logo. Try a PNG or JPEG up to 2 MB.');
    } finally {
      setBusy(false);
    }
  };
  return {
    image,
    busy,
    failure,
    choose: () => act(chooseDisplayLogo),
    remove: () => act(() => clearDisplayLogo().then(() => true)),
  };
}

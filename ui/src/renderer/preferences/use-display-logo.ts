import { useEffect, useState } from 'react';
import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import { fitToScreen } from '../../components/fit-to-screen.ts';
import { useTold } from '../host/told.ts';
import { useAction } from '../host/use-action.ts';

export interface DisplayLogo {
  /** As a data URL; null: there is none. */
  readonly image: string | null;
  readonly busy: boolean;
  /** What went wrong last; empty: nothing. */
  readonly failure: string;
  choose(): Promise<boolean>;
  remove(): Promise<boolean>;
}

/** The singer display's logo, which is chosen and removed at once, apart from the preferences. */
export function useDisplayLogo({
  getDisplayLogo,
  onDisplayLogo,
  chooseDisplayLogo,
  clearDisplayLogo,
}: HostBridge): DisplayLogo {
  const { value: chosen, failure } = useTold(getDisplayLogo, onDisplayLogo);
  const [image, setImage] = useState<string | null>(null);
  useEffect(() => {
    let isCurrent = true;
    if (chosen) fitToScreen(chosen, (address) => isCurrent && setImage(address));
    else setImage(null);
    return () => {
      isCurrent = false;
    };
  }, [chosen]);
  const { busy, message, run } = useAction();
  const act = (operation: () => Promise<unknown>) =>
    run(operation, '', 'Could not update the logo. Try a PNG or JPEG up to 2 MB.');
  return {
    image,
    busy,
    failure: message || (failure ? 'Could not load the logo preview.' : ''),
    choose: () => act(chooseDisplayLogo),
    remove: () => act(clearDisplayLogo),
  };
}

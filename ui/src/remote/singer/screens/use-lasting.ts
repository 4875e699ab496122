import { useEffect, useState } from 'react';

const UNSEEN_MS = 400;

/** True once it has lasted for a while: what is over sooner, nobody has to see. */
export function useLasting(isOn: boolean): boolean {
  const [lasts, setLasts] = useState(false);
  useEffect(() => {
    if (!isOn) return;
    const timer = setTimeout(() => setLasts(true), UNSEEN_MS);
    return () => {
      clearTimeout(timer);
      setLasts(false);
    };
  }, [isOn]);
  return isOn && lasts;
}

const LOOK_EVERY_MS = 500;
/** What stands for the output that the system has chosen. */
const SYSTEMS_OWN: readonly string[] = ['', 'default'];

/**
 * Tells when sound may be heard elsewhere or nowhere. `isAffected` says so of an output that is gone or has become another
 * one, and of the system's own whenever any output comes or goes. Microphones and cameras never count. `hasCome`: there is
 * an output that wasn't there before. Resolves once it knows the outputs: of one that goes sooner it never hears.
 */
export function watchOutputs(
  tell: (isAffected: (outputId: string) => boolean, hasCome: boolean) => void,
): Promise<void> {
  /** By their ids. Null: nobody has looked yet. */
  let known: ReadonlyMap<string, string> | null = null;
  const look = async () => {
    // A look that fails says nothing, and the next one follows soon.
    const devices = await navigator.mediaDevices.enumerateDevices().catch(() => null);
    if (!devices) return;
    const outputs = devices.filter(({ kind }) => kind === 'audiooutput');
    const before = known;
    // With their names: the same id may stand for a loudspeaker now and for headphones later.
    const now = new Map(outputs.map((output) => [output.deviceId, JSON.stringify(output)]));
    known = now;
    if (!before || [...before.values()].join() === [...now.values()].join()) return;
    const isChanged = (outputId: string) => before.has(outputId) && before.get(outputId) !== now.get(outputId);
    const hasCome = [...now.keys()].some((outputId) => !before.has(outputId));
    tell((outputId) => SYSTEMS_OWN.includes(outputId) || isChanged(outputId), hasCome);
  };
  navigator.mediaDevices.addEventListener('devicechange', look);
  // On Linux the browser notices that an output is gone only when somebody asks for the list.
  setInterval(look, LOOK_EVERY_MS);
  return look();
}

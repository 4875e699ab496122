declare global {
  interface AudioContextOptions {
    /** Ignored where the browser doesn't know it. */
    sinkId?: string;
  }
  interface AudioContext {
    /** An object: it is heard nowhere. */
    readonly sinkId?: string | object;
    setSinkId?(sinkId: string | { readonly type: 'none' }): Promise<void>;
  }
}

const LAST_OUTPUT = 'last-output';

/**
 * A sound output that has been silent may need two seconds to begin, and a video waits for its sound. A tone that nobody
 * can hear keeps it going; plain silence doesn't, since the browser notices it after half a minute. Returns the function
 * that tells where the songs are heard now.
 */
export function keepSoundAwake(): (outputId: string) => void {
  // The page learns the output a moment later: until then it is most likely the last one.
  let output = localStorage.getItem(LAST_OUTPUT)?.toWellFormed() ?? '';
  let context: AudioContext | null = null;
  const begin = () => {
    void context?.close();
    // In large pieces: by itself it would want a hundred a second, as games do.
    const begun = new AudioContext({ sinkId: output, latencyHint: 0.1 });
    const heardFrom = output;
    context = begun;
    begun.addEventListener('statechange', () => {
      // Not before: an output that ends the page would end it again at each start.
      if (begun.state === 'running') localStorage.setItem(LAST_OUTPUT, heardFrom);
    });
    const tone = new ConstantSourceNode(begun, { offset: 1e-6 });
    tone.connect(begun.destination);
    tone.start();
  };
  begin();
  // With its output a tone is gone for good.
  navigator.mediaDevices.addEventListener('devicechange', begin);
  return (outputId) => {
    if (outputId === output) return;
    output = outputId;
    begin();
  };
}

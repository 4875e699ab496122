import type { DisplayPage } from '../../../test/display-page/open-display-pages.ts';

/** From here on a sound that leaves its output stays away until it may come back. */
export async function keepAway({ page }: DisplayPage) {
  const held = await page.evaluateHandle(() => {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    let until = promise;
    const stayAway = () => {
      until = Promise.resolve();
      reject(new DOMException('', 'AbortError'));
    };
    const state = { isAway: false, comeBack: resolve, stayAway };
    for (const { prototype } of [HTMLMediaElement, AudioContext]) {
      const { setSinkId } = prototype;
      prototype.setSinkId = async function (this: HTMLMediaElement & AudioContext, output: unknown) {
        await setSinkId?.call(this, output as string);
        state.isAway = !output || typeof output === 'object';
        if (state.isAway) await until;
      };
    }
    return state;
  });
  return {
    isAway: () => held.evaluate(({ isAway }) => isAway),
    comeBack: () => held.evaluate(({ comeBack }) => comeBack()),
    /** Its output doesn't take it this time, though it is there. */
    stayAway: () => held.evaluate(({ stayAway }) => stayAway()),
  };
}

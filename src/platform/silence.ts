import type { DevtoolsSession } from './devtools.ts';

/** The browser can mute a page only by hand, so everything in the page that can sound is found and stopped. */
export async function silencePage(session: DevtoolsSession): Promise<void> {
  // Among the objects found are prototypes, which refuse.
  const sources = {
    'HTMLMediaElement.prototype': 'function () { for (const element of this) try { element.muted = true; } catch {} }',
    'AudioContext.prototype': 'function () { for (const context of this) context.suspend().catch(() => {}); }',
  };
  for (const [prototype, stop] of Object.entries(sources)) {
    const { result } = await session.send('Runtime.evaluate', { expression: prototype, objectGroup: 'silence' });
    const prototypeObjectId = result.objectId;
    if (prototypeObjectId === undefined) continue;
    const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId, objectGroup: 'silence' });
    const found = objects.objectId === undefined ? {} : { objectId: objects.objectId };
    await session.send('Runtime.callFunctionOn', { ...found, functionDeclaration: stop });
  }
  await session.send('Runtime.releaseObjectGroup', { objectGroup: 'silence' });
}

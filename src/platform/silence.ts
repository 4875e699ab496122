import type { DevtoolsSession } from './devtools.ts';

/** The browser can mute a page only by hand, so everything in the page that can sound is found and stopped. */
export async function silencePage(session: DevtoolsSession): Promise<void> {
  const sources = {
    'HTMLMediaElement.prototype': 'function () { for (const element of this) element.muted = true; }',
    'AudioContext.prototype':
      'function () { for (const context of this) if (context.state !== "closed") context.suspend(); }',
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

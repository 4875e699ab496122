import { applyChange } from '../shared/record-change.ts';
import type { BridgeDescription } from './bridge.ts';
import { buildBridge, type ConnectionSettings, openConnection, RECORD_CHANNEL } from './page-bridge.ts';
import { guardPage } from './page-guard.ts';
import { buildSystemLayer, reportWindow, showIcon } from './page-layer.ts';
import { createWire } from './wire.ts';

/*
 * The scripts that run in a window before its page does. They are made of our own functions' source text and get what
 * they need as arguments. Strict, so that nobody can find their arguments by walking the call stack.
 */

/** Nor in the empty page with which a window begins: it may come late, and would use up the secret of the next one. */
function onlyInMainFrame(body: string): string {
  return `(() => { 'use strict'; if (window.top !== window || location.pathname === '/start') return; ${body} })();`;
}

function opener(settings: ConnectionSettings): string {
  return `(handlers) => (${openConnection})(${createWire}, ${JSON.stringify(settings)}, handlers)`;
}

/** Runs in the page's own JavaScript world. */
export function pageScript(
  bridge: { readonly settings: ConnectionSettings; readonly description: BridgeDescription } | null,
) {
  const build = bridge
    ? `(${buildBridge})(${opener(bridge.settings)}, ${applyChange}, '${RECORD_CHANNEL}', ${JSON.stringify(bridge.description)});`
    : '';
  return onlyInMainFrame(`(${guardPage})(); ${build}`);
}

/** Runs in the platform's world. `layer` is the script that draws menus and dialogs, `icon` a data URL. */
export function systemScript(
  settings: ConnectionSettings,
  { layer, icon }: { readonly layer: string; readonly icon: string },
): string {
  // The layer comes first, so that an open menu or box gets the keys before anybody else.
  return onlyInMainFrame(
    `const own = (${buildSystemLayer})(${opener(settings)});\n${layer}\n;(${reportWindow})(own);\n(${showIcon})('${icon}');`,
  );
}

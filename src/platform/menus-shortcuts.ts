/**
 * Writes a shortcut the way menus show it on a platform. The tables hold the keys and modifiers
 * that are written differently from their names; a modifier they lack stays as it is.
 */
const names: Readonly<Record<string, string>> = {
  Equal: '=',
  Minus: '-',
  Comma: ',',
  Period: '.',
  Slash: '/',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Backquote: '`',
  BracketLeft: '[',
  BracketRight: ']',
  ArrowUp: '↑',
  ArrowDown: '↓',
  ArrowLeft: '←',
  ArrowRight: '→',
};
const modifiers: Readonly<Record<string, string>> = { Control: 'Ctrl', Meta: 'Super' };
const macModifiers: Readonly<Record<string, string>> = { Control: '⌃', Alt: '⌥', Shift: '⇧', Meta: '⌘' };

/** "Control+Shift+KeyQ" as menus write it on this system: "Ctrl+Shift+Q", "⌃⇧Q". */
export function shortcutText(shortcut: string | null, platform: NodeJS.Platform): string {
  if (shortcut === null) return '';
  const parts = shortcut.split('+');
  const key = parts.pop() ?? '';
  // The table wins; otherwise the prefix goes or changes: "Digit0" gives "0", "Numpad5" gives "Num
  // 5".
  const keyText = names[key] ?? key.replace(/^(Key|Digit)/, '').replace(/^Numpad/, 'Num ');
  if (platform === 'darwin') return [...parts.map((part) => macModifiers[part] ?? part), keyText].join('');
  return [...parts.map((part) => modifiers[part] ?? part), keyText].join('+');
}

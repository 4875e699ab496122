/*
 * Turns a node of the grammar into its help page. Each helper returns finished lines, or an empty
 * list for a section that doesn't apply, and helpFor spreads them in a fixed order and joins them.
 * The caller has to pass the words that lead to the node, since a node doesn't know its own name.
 */
import { type CliNode, GLOBAL_OPTIONS, GRAMMAR, isGroup } from './grammar.ts';

const CLOSING =
  'Use -- to end option parsing. Local API, queue changes and playback control are off by default. Enable them in desktop Preferences as needed.';

export function helpFor(path: readonly string[], node: CliNode): string {
  return [
    node.summary,
    '',
    `Usage: ${['melvane-cli', ...path, ...usageOf(node)].join(' ')}`,
    ...(isGroup(node) ? commandsOf(node) : []),
    ...(node === GRAMMAR ? [] : ['', `Example: melvane-cli ${exampleOf(path, node)}`]),
    ...ownOptionsOf(node),
    '',
    'Global options:',
    ...GLOBAL_LINES,
    '',
    CLOSING,
    '',
  ].join('\n');
}

function usageOf(node: CliNode): readonly string[] {
  if (isGroup(node)) return ['COMMAND', '[OPTIONS]'];
  return node.usage ? [node.usage, '[OPTIONS]'] : ['[OPTIONS]'];
}

function commandsOf({ commands, defaultAction }: Extract<CliNode, { commands: unknown }>): readonly string[] {
  // The width is that of home-assistant, the longest word with 14 characters; a longer one would
  // push its summary out of line.
  const lines = Object.entries(commands).map(([word, { summary }]) => `  ${word.padEnd(14)} ${summary}`);
  return ['', 'Commands:', ...lines, ...(defaultAction ? ['', `Default action: ${defaultAction}`] : [])];
}

function exampleOf(path: readonly string[], node: CliNode): string {
  // The open group has no default action, so its first command is shown: "open settings".
  if (isGroup(node)) return [...path, node.defaultAction ?? Object.keys(node.commands)[0]].join(' ');
  return node.example ?? path.join(' ');
}

function ownOptionsOf(node: CliNode): readonly string[] {
  const options = isGroup(node) ? [] : (node.options ?? []);
  const lines = options.map(({ names, value }) => `  ${names.join(', ')}${value === undefined ? '' : ' VALUE'}`);
  return lines.length > 0 ? ['', 'Command options:', ...lines] : [];
}

/** The long names stand below each other. */
const GLOBAL_LINES = GLOBAL_OPTIONS.map(({ names, valueName, description }) => {
  // Six spaces stand for the usual two plus the width of a short name such as "-h, ".
  const indent = names[0].startsWith('--') ? '      ' : '  ';
  const written = `${indent}${names.join(', ')}${valueName ? ` ${valueName}` : ''}`;
  return `${written.padEnd(30)}${description}`;
});

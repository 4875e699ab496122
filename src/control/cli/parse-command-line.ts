/*
 * Turns the words of a command line into a command of the grammar with its options and operands,
 * or throws an `invalid-request` error that says where to look. First walk goes through the words
 * from left to right, stepping down the grammar as they name commands. Then withDefaults completes
 * a path that stopped early, and only the node it settles on is used to check the number of
 * operands and the options.
 */
import { ControlError } from '../protocol.ts';
import {
  type CliAction,
  type CliNode,
  type CliOption,
  commandOf,
  GLOBAL_OPTIONS,
  GRAMMAR,
  isGroup,
  NAVIGATION_OPTIONS,
  optionsAt,
} from './grammar.ts';

export interface CommandLine {
  /** The words that lead to the command, such as "queue" and "add". */
  readonly path: readonly string[];
  readonly node: CliNode;
  /** By the first name of each option. Those that take no value have "true". */
  readonly values: ReadonlyMap<string, string>;
  readonly operands: readonly string[];
}

const EVERYWHERE: readonly CliOption[] = [...GLOBAL_OPTIONS, ...NAVIGATION_OPTIONS];

export function parseCommandLine(words: readonly string[]): CommandLine {
  const walked = walk(words);
  const { values, operands } = walked;
  // Help and version are answered for any place in the grammar, a group included, so they leave
  // before the checks that want a complete command.
  if (values.has('-h') || values.has('-v')) return walked;
  const { path, node } = withDefaults(walked);
  if (isGroup(node) || !takesSoMany(node, operands.length)) {
    throw usage(`Check the arguments with ${helpCommand(path)}.`);
  }
  // walk accepted each option at the node reached so far. A later word or a default may have led
  // to another node, which needn't offer it.
  const known = [...EVERYWHERE, ...optionsAt(node)].map(({ names: [key] }) => key);
  const stray = [...values.keys()].find((key) => !known.includes(key));
  if (stray) throw usage(`${stray} is unavailable for this command. See ${helpCommand(path)}.`);
  return { path, node, values, operands };
}

function walk(words: readonly string[]): CommandLine {
  const path: string[] = [];
  const values = new Map<string, string>();
  const operands: string[] = [];
  let node: CliNode = GRAMMAR;
  let readsOptions = true;
  for (let position = 0; position < words.length; position++) {
    const word = words[position] ?? '';
    if (readsOptions && word === '--') {
      readsOptions = false;
      continue;
    }
    if (readsOptions && word.startsWith('-') && word !== '-') {
      const [name, inline] = splitOption(word);
      const option = [...EVERYWHERE, ...optionsAt(node)].find(({ names }) => names.includes(name));
      if (!option) throw usage(`Unknown option ${name}. See ${helpCommand(path)}.`);
      // The value is the next word, so the loop steps onto it here and won't read it as a command
      // or operand. At the end of the line, `words[position]` is then undefined and givenValue
      // refuses.
      if (option.value !== undefined && inline === null) position++;
      const value = givenValue(option, name, inline, words[position]);
      values.set(option.names[0], value);
      // Later words win: "--json -F tsv" ends as tsv, "-F tsv --json" as json.
      if (name === '--json') values.set('-F', 'json');
      continue;
    }
    // Commands are tried before operands, so a word that names a command at this node can't be an
    // operand here, even after "--".
    const command = commandOf(node, word);
    if (command) {
      path.push(path.length === 0 && word === 'live-queue' ? 'room' : word);
      node = command;
    } else if (!isGroup(node)) {
      operands.push(word);
    } else if (node.takesWords && node.defaultAction !== undefined) {
      path.push(node.defaultAction);
      node = commandOf(node, node.defaultAction) ?? node;
      operands.push(word);
    } else {
      throw usage(`Unknown command ${word}. See ${helpCommand(path)}.`);
    }
  }
  return { path, node, values, operands };
}

/** "--format=json": its name, and what comes after the sign. */
export function splitOption(word: string): readonly [string, string | null] {
  const sign = word.indexOf('=');
  return sign === -1 ? [word, null] : [word.slice(0, sign), word.slice(sign + 1)];
}

function givenValue({ value }: CliOption, name: string, inline: string | null, next: string | undefined): string {
  if (value === undefined) {
    if (inline !== null) throw usage(`${name} does not accept a value.`);
    return 'true';
  }
  // A next word that starts with "--" counts as a forgotten value, though "--name=--x" passes. One
  // dash is accepted, and an empty value is refused either way.
  const given = inline ?? (next?.startsWith('--') ? '' : next);
  if (!given) throw usage(`Provide a value for ${name}.`);
  if (typeof value !== 'string' && !value.includes(given)) throw usage(`Choose ${value.join(', ')} for ${name}.`);
  return given;
}

function takesSoMany({ operands: [fewest, most] = [0, 0] }: CliAction, count: number): boolean {
  return count >= fewest && count <= most;
}

/**
 * A navigation option stands for a command of its own: its name without the two dashes becomes the
 * word after "open". That's why it can't be joined by a second one or by command words.
 */
function withDefaults({ path, node, values }: CommandLine): Pick<CommandLine, 'path' | 'node'> {
  const views = NAVIGATION_OPTIONS.map(({ names: [name] }) => name).filter((name) => values.has(name));
  if (views.length > 1 || (views.length === 1 && path.length > 0)) {
    throw usage('Choose one desktop navigation action.');
  }
  if (views[0]) return follow(['open', views[0].slice(2)]);
  if (path.length === 0) return follow(['status']);
  return isGroup(node) && node.defaultAction !== undefined ? follow([...path, node.defaultAction]) : { path, node };
}

function follow(path: readonly string[]): Pick<CommandLine, 'path' | 'node'> {
  // A word without a command leaves the node as it was, so the result can still be a group, which
  // parseCommandLine then refuses.
  return { path, node: path.reduce<CliNode>((node, word) => commandOf(node, word) ?? node, GRAMMAR) };
}

function helpCommand(path: readonly string[]): string {
  return ['melvane-cli', ...path, '--help'].join(' ');
}

function usage(sentence: string): ControlError {
  return new ControlError('invalid-request', sentence);
}

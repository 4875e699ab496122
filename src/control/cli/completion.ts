import {
  type CliGroup,
  type CliNode,
  type CliOption,
  commandOf,
  defaultActionOf,
  GLOBAL_OPTIONS,
  GRAMMAR,
  isGroup,
  optionsAt,
} from './grammar.ts';
import { splitOption } from './parse-command-line.ts';

/** The shells put it before the word under the cursor, which may be empty. */
const MARKER = '@cursor=';

/** Some words, or a path: then `before` stands in front of it in the same word. */
type Suggestions = readonly string[] | { readonly kind: 'file' | 'directory'; readonly before: string };

/** What the shells' scripts read: a word a line, or one line that begins with "@" and asks the shell for a path. */
export function completionAnswer(words: readonly string[]): string {
  const last = words.at(-1) ?? '';
  const current = last.startsWith(MARKER) ? last.slice(MARKER.length) : last;
  const suggestions = suggest(words.slice(0, -1), current);
  if ('kind' in suggestions) return `@${suggestions.kind}${suggestions.before && `=${suggestions.before}`}\n`;
  return suggestions.map((word) => `${word}\n`).join('');
}

interface Place {
  readonly node: CliNode;
  /** Words that the command has already. */
  readonly operands: number;
  readonly readsOptions: boolean;
  /** Waits for its value. */
  readonly option: CliOption | null;
  readonly used: ReadonlySet<CliOption>;
}

function suggest(words: readonly string[], current: string): Suggestions {
  const place = placeAfter(words);
  if (!place) return [];
  const { node, operands, readsOptions, option, used } = place;
  if (option) return valuesOf(option, '', current);
  const options = readsOptions ? optionsAround(node).filter((each) => !used.has(each)) : [];
  const [name, value] = splitOption(current);
  if (current.startsWith('-') && value !== null) {
    const named = options.find(({ names }) => names.includes(name));
    return named ? valuesOf(named, `${name}=`, value) : [];
  }
  const commands = isGroup(node) ? Object.keys(node.commands) : [];
  const action = isGroup(node) ? defaultActionFor(node) : node;
  const known = action?.words?.[operands] ?? [];
  return beginningWith(current, [...commands, ...options.flatMap(({ names }) => names), ...known]);
}

/** Null: there is a mistake in these words, and nothing can follow. */
function placeAfter(words: readonly string[]): Place | null {
  let node: CliNode = GRAMMAR;
  let operands = 0;
  let readsOptions = true;
  let option: CliOption | null = null;
  const used = new Set<CliOption>();
  for (const word of words) {
    if (option) {
      if (word === '' || word.startsWith('--')) return null;
      option = null;
    } else if (readsOptions && word === '--') {
      readsOptions = false;
    } else if (readsOptions && word.startsWith('-') && word !== '-') {
      const [name, value] = splitOption(word);
      const named = optionsAround(node).find(({ names }) => names.includes(name));
      if (!named || value === '' || (value !== null && named.value === undefined)) return null;
      used.add(named);
      if (value === null && named.value !== undefined) option = named;
    } else {
      const command = commandOf(node, word);
      if (command) {
        node = command;
        continue;
      }
      const action: CliNode | null = isGroup(node) ? defaultActionFor(node) : node;
      if (!action || isGroup(action) || operands >= (action.operands?.[1] ?? 0)) return null;
      node = action;
      operands++;
    }
  }
  return { node, operands, readsOptions, option, used };
}

/** What takes the words that are no commands of the group. */
function defaultActionFor(group: CliGroup) {
  return group.takesWords ? defaultActionOf(group) : null;
}

function optionsAround(node: CliNode): readonly CliOption[] {
  return [...GLOBAL_OPTIONS, ...optionsAt(node)];
}

function valuesOf({ value = [] }: CliOption, before: string, current: string): Suggestions {
  if (value === 'text') return [];
  if (value === 'file' || value === 'directory') return { kind: value, before };
  return beginningWith(
    before + current,
    value.map((word) => before + word),
  );
}

function beginningWith(start: string, words: readonly string[]): readonly string[] {
  return [...new Set(words)].filter((word) => word.startsWith(start));
}

/*
 * Describes the whole command line as one tree of plain data. Groups hold further nodes by word,
 * and actions are the leaves, with their word limits, options and help text. A reader starts at
 * the root and steps down with commandOf, one typed word at a time; optionsAt and defaultActionOf
 * then answer for the node it has reached. The tree only states limits such as the number of
 * words: nothing here enforces them.
 */
import { SHORTCUT_ACTIONS } from '../../domain/settings/shortcuts.ts';
import { CONTROL_SETTINGS_KEYS } from '../settings.ts';

/**
 * The type below is derived from this list, and so are the values of -F and the check and refusal
 * in configuration.ts, so a new format is added here. Being first doesn't make table the default:
 * configuration.ts names it separately.
 */
export const CLI_FORMATS = ['table', 'text', 'json', 'tsv'] as const;
export type CliFormat = (typeof CLI_FORMATS)[number];

/**
 * COMPLETION_SCRIPTS is keyed by the type made from this list, so a shell added here doesn't
 * compile until it has a script there. The completion command also offers these words.
 */
export const COMPLETION_SHELLS = ['bash', 'zsh', 'fish', 'powershell'] as const;
export type CompletionShell = (typeof COMPLETION_SHELLS)[number];

/**
 * The tuple type demands at least one name, which lets other code read names[0] without a check.
 * The order matters: moving --format before -F would change the key under which configuration.ts
 * looks for the value, and help chooses the indent of a global option by its first name.
 */
export interface CliOption {
  /** All the ways to write it. Its value is kept under the first. */
  readonly names: readonly [string, ...string[]];
  /** One of these words, any text, or a path. Left out: it takes no value. */
  readonly value?: readonly string[] | 'text' | 'file' | 'directory';
}

/**
 * Adds what help prints for global options. The options of a single command have no description
 * there, and their value is shown as a plain VALUE.
 */
interface GlobalOption extends CliOption {
  readonly description: string;
  /** What help calls the value. */
  readonly valueName?: string;
}

/** A command that can be run. */
export interface CliAction {
  /**
   * Help shows it twice: beside the word in the list of the group, and as the first line of the
   * command's own page.
   */
  readonly summary: string;
  /**
   * The part after the command's words, without [OPTIONS], which help adds. It is mostly written
   * by hand and isn't checked against operands or options, so a change to those has to be made
   * here too.
   */
  readonly usage?: string;
  /** The fewest and the most words that it takes. Left out: none. */
  readonly operands?: readonly [number, number];
  /**
   * Only those beyond GLOBAL_OPTIONS. Left out, it counts as an empty list.
   */
  readonly options?: readonly CliOption[];
  /**
   * Written without melvane-cli, which help puts in front. Left out, help shows the bare command
   * instead, such as "shortcuts explain".
   */
  readonly example?: string;
  /** What completion offers for the first word, the second, … */
  readonly words?: readonly (readonly string[])[];
}

/**
 * The field commands is what tells a group from an action, so an action must never get a field of
 * that name.
 */
export interface CliGroup {
  readonly summary: string;
  /**
   * Help lists the entries in the order written here. A key that looks like a whole number would
   * break that, since JavaScript puts such keys first.
   */
  readonly commands: Readonly<Record<string, CliNode>>;
  /** What runs when the group is given alone. */
  readonly defaultAction?: string;
  /** Any other word is one for the default action. */
  readonly takesWords?: boolean;
}

/**
 * A group may hold groups, so code that walks the tree has to test each node with isGroup before
 * it reads fields of either kind.
 */
export type CliNode = CliGroup | CliAction;

/**
 * These belong to no single command: help prints the whole list on each page, in this order, and
 * optionsAt leaves them out. An entry without value is a mere switch, such as --json.
 */
export const GLOBAL_OPTIONS: readonly GlobalOption[] = [
  { names: ['-h', '--help'], description: 'Show help for this command' },
  { names: ['-v', '--version'], description: 'Show CLI version, commit and build date' },
  { names: ['-q', '--quiet'], description: 'Suppress optional diagnostics' },
  { names: ['--verbose', '--debug'], description: 'Trace local requests to stderr' },
  {
    names: ['-F', '--format', '--output'],
    value: CLI_FORMATS,
    valueName: 'FMT',
    description: 'table (default), text, json, tsv',
  },
  { names: ['--json'], description: 'Shortcut for --format=json' },
  { names: ['--no-color'], description: 'Disable colors (also respects NO_COLOR)' },
  { names: ['--profile-dir'], value: 'directory', valueName: 'DIR', description: 'Select a desktop profile' },
  { names: ['--discovery'], value: 'file', valueName: 'FILE', description: 'Select a protected control-api.json' },
  {
    names: ['--endpoint'],
    value: 'text',
    valueName: 'URL',
    description: 'Require the discovered loopback URL to match',
  },
];

/** The desktop knows them, too. They are understood, and offered nowhere. */
export const NAVIGATION_OPTIONS = [{ names: ['--settings'] }, { names: ['--keybindings'] }] as const;

/**
 * Makes an option with one name that takes free text: text('--page') gives { names: ['--page'],
 * value: 'text' }. Numbers are declared this way too, so their form and range have to be checked
 * by whoever reads the value.
 */
const text = (name: string): CliOption => ({ names: [name], value: 'text' });
/**
 * Shared by queue add and queue edit, so that both accept the same performers. Usage and options
 * stand together because one has to mirror the other.
 */
const PERFORMERS = { usage: '[--singer ID] [--co-singer ID]', options: [text('--singer'), text('--co-singer')] };
/**
 * Shared by settings list and settings get. It takes no value, so being present is all that it
 * says.
 */
const PRIVATE_PATHS: CliOption = { names: ['--include-private-paths'] };
/**
 * Shared by tempo set, reset, save and check. The status command, which reports the generation ID,
 * doesn't take it.
 */
const GENERATION = text('--generation');
const PAGE = text('--page');

/**
 * Makes the action for queue commands that take exactly one request ID and no options of their
 * own. The argument action only fills the example: 'accept' gives "queue accept request-123". The
 * word that the user types is the key in the tree, so both have to be the same.
 */
const ofRequest = (action: string, summary: string): CliAction => ({
  summary,
  usage: 'REQUEST_ID',
  operands: [1, 1],
  example: `queue ${action} request-123`,
});

/**
 * The outer list goes by position and the inner one holds the choices. With a single inner list,
 * IDs are offered for the first word only: "shortcuts set" completes ACTION but has nothing to
 * offer for BINDINGS.
 */
const ACTION_IDS = [SHORTCUT_ACTIONS.map(({ id }) => id)];
/**
 * Also for the first word only, so "settings set" completes KEY and leaves VALUE to the user.
 */
const SETTINGS_KEYS = [CONTROL_SETTINGS_KEYS];

/**
 * Held in a constant because the tree names it twice, as room and as live-queue. Both words lead
 * to the same object, so a change here reaches both. The example of start is fixed text and says
 * room under either word.
 */
const ROOM: CliGroup = {
  summary: 'Read or control Dada Rorav.',
  defaultAction: 'status',
  commands: {
    status: { summary: 'Show the current Dada Rorav state and singer URL.' },
    start: {
      summary: 'Start Dada Rorav with the saved or supplied room code.',
      usage: '[CODE]',
      operands: [0, 1],
      example: 'room start my-room',
    },
    stop: { summary: 'Stop Dada Rorav.' },
    toggle: { summary: 'Toggle Dada Rorav. Run room status to confirm the transition.' },
  },
};

/** All that the tool understands. Parsing, help and completion read it; help and completion keep its order. */
export const GRAMMAR: CliGroup = {
  summary: 'Control the running Melvane desktop app.',
  commands: {
    status: { summary: 'Check the connection and show supported API capabilities.' },
    capabilities: { summary: 'Read the available operations on this desktop.' },
    state: { summary: 'Read the current show snapshot.' },
    library: {
      summary: 'Find saved track versions.',
      defaultAction: 'search',
      takesWords: true,
      commands: {
        search: {
          summary: 'Search saved tracks or resume the same search with a cursor.',
          usage: '[QUERY] [--cursor CURSOR] [--limit N]',
          operands: [0, 2],
          options: [text('--cursor'), text('--limit')],
          example: 'library search "Tessaly Brook Lantern Road"',
        },
      },
    },
    queue: {
      summary: 'Read or manage requests. Queue writes require the desktop queue-control opt-in.',
      defaultAction: 'list',
      commands: {
        list: { summary: 'List pending and upcoming requests with IDs.' },
        add: {
          summary: 'Request a saved track. Leave out the singer to stage an unassigned request.',
          usage: `VERSION_ID ${PERFORMERS.usage}`,
          operands: [1, 1],
          options: PERFORMERS.options,
          example: 'queue add version-123',
        },
        edit: {
          summary: 'Replace a request’s recording and performers. Omit singer flags to clear the assignment.',
          usage: `REQUEST_ID VERSION_ID ${PERFORMERS.usage}`,
          operands: [2, 2],
          options: PERFORMERS.options,
          example: 'queue edit request-123 version-123',
        },
        'reset-order': { summary: 'Return the waiting queue to automatic ordering.' },
        accept: ofRequest('accept', 'Accept a pending request.'),
        reject: ofRequest('reject', 'Reject a pending request.'),
        remove: ofRequest('remove', 'Remove a request from the queue.'),
        promote: ofRequest('promote', 'Move a request to the front of the queue.'),
        move: {
          summary: 'Move a request before another. Omit --before to move it to the end.',
          usage: 'REQUEST_ID [--before REQUEST_ID]',
          operands: [1, 1],
          options: [text('--before')],
          example: 'queue move request-123 --before request-234',
        },
        command: {
          summary: 'Submit a revisioned JSON envelope. Use - to read it from stdin.',
          usage: 'JSON | -',
          operands: [1, 1],
          example: 'queue command - < request.json',
          words: [['-']],
        },
      },
    },
    room: ROOM,
    'home-assistant': {
      summary: 'Inspect the registered Home Assistant bridge.',
      defaultAction: 'status',
      commands: {
        status: {
          summary: 'Show the bridge URL and device ID. Request the token only for trusted local pairing.',
          usage: '[--include-token]',
          options: [{ names: ['--include-token'] }],
          example: 'home-assistant status --json',
        },
      },
    },
    settings: {
      summary: 'Read and configure desktop preferences.',
      defaultAction: 'list',
      commands: {
        list: {
          summary: 'List the saved preferences.',
          usage: '[--include-private-paths]',
          options: [PRIVATE_PATHS],
        },
        get: {
          summary: 'Read one setting by name.',
          usage: 'KEY [--include-private-paths]',
          operands: [1, 1],
          options: [PRIVATE_PATHS],
          example: 'settings get hostZoom',
          words: SETTINGS_KEYS,
        },
        set: {
          summary:
            'Save a setting. Use JSON for arrays, objects, numbers and booleans. Use plain text for other values.',
          usage: 'KEY VALUE',
          operands: [2, 2],
          example: 'settings set hostZoom 110',
          words: SETTINGS_KEYS,
        },
        toggle: {
          summary: 'Invert a boolean preference and save it.',
          usage: 'KEY',
          operands: [1, 1],
          example: 'settings toggle showRoomQr',
          words: SETTINGS_KEYS,
        },
        explain: {
          summary: 'Show defaults, types, choices and write restrictions. Omit KEY to list all definitions.',
          usage: '[KEY]',
          operands: [0, 1],
          example: 'settings explain hostZoom',
          words: SETTINGS_KEYS,
        },
      },
    },
    shortcuts: {
      summary: 'Read the desktop’s effective keyboard shortcuts.',
      defaultAction: 'list',
      commands: {
        list: { summary: 'List the assigned keyboard shortcuts.' },
        get: {
          summary: 'Read the binding for one shortcut.',
          usage: 'ACTION',
          operands: [1, 1],
          example: 'shortcuts get playPause',
          words: ACTION_IDS,
        },
        set: {
          summary: 'Replace a shortcut with comma-separated bindings, or use none to disable it.',
          usage: 'ACTION BINDINGS|none',
          operands: [2, 2],
          example: 'shortcuts set playPause Space',
          words: ACTION_IDS,
        },
        reset: {
          summary: 'Reset one shortcut to its default.',
          usage: 'ACTION',
          operands: [1, 1],
          example: 'shortcuts reset playPause',
          words: ACTION_IDS,
        },
        explain: {
          summary: 'List default accelerators or explain one shortcut.',
          usage: '[ACTION]',
          operands: [0, 1],
          words: ACTION_IDS,
        },
      },
    },
    playback: {
      summary: 'Control host playback.',
      defaultAction: 'status',
      commands: {
        status: { summary: 'Read the current player state.' },
        play: {
          summary: 'Start the next staged song, resume the active song, or play a saved version.',
          usage: '[VERSION_ID]',
          operands: [0, 1],
        },
        pause: { summary: 'Pause the active song.' },
        stop: { summary: 'Stop the active song or bumper.' },
        skip: { summary: 'Skip the active song using the host queue rules.' },
        restart: { summary: 'Restart the active song.' },
        seek: {
          summary: 'Seek to a time in seconds in the active song.',
          usage: 'SECONDS',
          operands: [1, 1],
          example: 'playback seek 30',
        },
      },
    },
    tempo: {
      summary: 'Read and change tempo for the current performance.',
      defaultAction: 'status',
      commands: {
        status: { summary: 'Read tempo and key capability, confirmed values, and the generation ID.' },
        set: {
          summary: 'Apply a supported tempo. The original is 100 percent.',
          usage: 'PERCENT [--generation ID]',
          operands: [1, 1],
          options: [GENERATION],
          example: 'tempo set 95',
        },
        reset: {
          summary: 'Return the active performance to its original tempo.',
          usage: '[--generation ID]',
          options: [GENERATION],
        },
        save: {
          summary: 'Save confirmed tempo for this track, or for this track and singer.',
          usage: '[--scope track|singer] [--generation ID]',
          options: [{ names: ['--scope'], value: ['track', 'singer'] }, GENERATION],
          example: 'tempo save --scope singer',
        },
        check: {
          summary: 'Ask the singer player to confirm an unconfirmed tempo.',
          usage: '[--generation ID]',
          options: [GENERATION],
        },
      },
    },
    singers: {
      summary: 'Look up singer IDs for queue requests.',
      defaultAction: 'list',
      commands: {
        list: {
          summary: 'List active singers in the current show, 100 per page.',
          usage: '[--page N]',
          options: [PAGE],
        },
      },
    },
    cache: {
      summary: 'Inspect cached media.',
      defaultAction: 'status',
      commands: { status: { summary: 'Show cached video and lyric kit counts and total bytes.' } },
    },
    providers: {
      summary: 'Inspect connected services.',
      defaultAction: 'status',
      commands: { status: { summary: 'Check provider connection states without revealing credentials.' } },
    },
    reports: {
      summary: 'Read local show reports.',
      defaultAction: 'list',
      commands: {
        list: {
          summary: 'List local show metrics for a period.',
          usage: '[--period all|30|90] [--page N]',
          options: [{ names: ['--period'], value: ['all', '30', '90'] }, PAGE],
        },
        tracks: {
          summary: 'List played tracks in a show report.',
          usage: 'SHOW_ID [--page N]',
          operands: [1, 1],
          options: [PAGE],
          example: 'reports tracks 96efad3d-b5e8-4d2e-9e71-a34abf89cb00',
        },
      },
    },
    update: {
      summary: 'Inspect or fetch desktop updates.',
      defaultAction: 'status',
      commands: {
        status: { summary: 'Show the desktop update status.' },
        check: { summary: 'Check for a newer version.' },
        download: { summary: 'Download the verified update, if offered.' },
      },
    },
    open: {
      summary: 'Open an authorized desktop view.',
      commands: {
        settings: { summary: 'Open Preferences.' },
        keybindings: { summary: 'Open Keyboard Shortcuts.' },
      },
    },
    completion: {
      summary: 'Print an offline shell completion script.',
      usage: 'bash | zsh | fish | powershell',
      operands: [1, 1],
      example: 'completion bash',
      words: [COMPLETION_SHELLS],
    },
    'live-queue': ROOM,
  },
};

/**
 * Tells the two kinds apart by the presence of the field and narrows the type for the caller.
 * Whatever lacks commands is treated as an action.
 */
export function isGroup(node: CliNode): node is CliGroup {
  return 'commands' in node;
}

/**
 * Goes down one level, or gives null for an unknown word and for any word after an action.
 * Object.hasOwn matters because the word is typed by a user: a plain lookup of "constructor" would
 * find what each object inherits. Null doesn't yet mean a mistake: under library, takesWords makes
 * an unknown word part of the search.
 */
export function commandOf(node: CliNode, word: string): CliNode | null {
  return isGroup(node) && Object.hasOwn(node.commands, word) ? (node.commands[word] ?? null) : null;
}

/**
 * Follows the name in defaultAction to the action itself: queue gives its list action, and room
 * gives status. The result is null for an action, for a group without a default, such as open or
 * the root, and for a name that leads nowhere or to another group. The compiler doesn't compare
 * defaultAction with the keys of commands, so whoever renames a command has to change both.
 */
export function defaultActionOf(node: CliNode): CliAction | null {
  if (!isGroup(node) || node.defaultAction === undefined) return null;
  const action = commandOf(node, node.defaultAction);
  return action && !isGroup(action) ? action : null;
}

/** What can be written at this place besides the global options: those of the command, or of what runs by default. */
export function optionsAt(node: CliNode): readonly CliOption[] {
  // A group answers for its default action: library gives --cursor and --limit, because search
  // runs when no command is named. The open group has no default and gives an empty list.
  const action = isGroup(node) ? defaultActionOf(node) : node;
  return action?.options ?? [];
}

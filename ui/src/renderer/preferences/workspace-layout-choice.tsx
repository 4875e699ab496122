/*
 * Offers the built-in workspace layouts and the saved views in one list, and turns the chosen
 * option into a patch for the preferences draft. The list holds no state, as the selected option
 * is worked out from the draft at each render.
 */
import { usePreferences } from './preferences-context.ts';
import { SelectRow } from './rows.tsx';
import { chooseWorkspaceLayout, MODIFIED, savedViewOption, workspaceLayoutOption } from './workspace-layout.ts';

export function WorkspaceLayoutChoice() {
  const { draft, change } = usePreferences();
  // Can be MODIFIED, which nobody can choose. Its disabled option is rendered only then, so that
  // the select has an entry matching its value.
  const chosen = workspaceLayoutOption(draft);
  return (
    <SelectRow
      label="Workspace layout"
      help={[
        'Workspace layout help',
        'Save a named view with Window → Panels → Save Current View to reuse its panel visibility, sizes and preview position.',
      ]}
      value={chosen}
      onChange={(event) => change(chooseWorkspaceLayout(event.target.value, draft, innerWidth))}
    >
      {chosen === MODIFIED && (
        <option value={MODIFIED} disabled>
          Modified workspace
        </option>
      )}
      <option value="standard">Standard</option>
      <option value="rotation">Wider singer rotation</option>
      <option value="library">Wide song library</option>
      {draft.hostWorkspaceViews.length > 0 && (
        <optgroup label="Saved views">
          {draft.hostWorkspaceViews.map(({ name }) => (
            <option key={name} value={savedViewOption(name)}>
              {name}
            </option>
          ))}
        </optgroup>
      )}
    </SelectRow>
  );
}

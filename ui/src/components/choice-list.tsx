import type { ReactNode } from 'react';
import { type ChoicePlace, LongList, type LongListProps, rowOf } from './long-list.tsx';

export interface ChoiceListProps<Item> extends Omit<LongListProps, 'current' | 'followed' | 'row' | 'rowId'> {
  readonly items: readonly Item[];
  /** Empty: none. */
  readonly chosenId: string;
  /** The choice follows the focus. */
  readonly onChoose: (id: string) => void;
  /** Draws a `Choice`. */
  readonly row: (item: Item, place: ChoicePlace) => ReactNode;
}

/** A long list in which one row is chosen, by a click or with the arrow keys. */
export function ChoiceList<Item extends { readonly id: string }>(props: ChoiceListProps<Item>) {
  const { items, chosenId, onChoose, row, ...rest } = props;
  const chosen = items.findIndex(({ id }) => id === chosenId);
  const current = Math.max(0, chosen);
  const choose = ({ target }: { readonly target: EventTarget }) => {
    const item = items[rowOf(target) ?? -1];
    if (item && item.id !== chosenId) onChoose(item.id);
  };
  return (
    <LongList
      rowId={(index) => items[index]?.id}
      current={current}
      followed={chosen < 0 ? null : chosen}
      // From nowhere it comes when the row that had it is gone, or the window was left: nobody has chosen this one.
      onFocus={(event) => event.relatedTarget && choose(event)}
      onMouseDown={choose}
      onClick={choose}
      row={(index, top) => {
        const item = items[index];
        const place = { index, count: items.length, top, chosen: index === chosen, current: index === current };
        return item && row(item, place);
      }}
      {...rest}
    />
  );
}

/*
 * Draws one button for each entry of `types` and turns a press into `search.narrow`. The choice is
 * read from `search.filters` and not kept here, so the control also follows changes made
 * elsewhere.
 */
import type { CSSProperties } from 'react';
import { useValue } from '../../../core/use_value';
import { useMotionReduce } from '../../../motion/motion_scope';
import type { ChatSearch, SearchFilters } from '../model/chat_search';
import styles from './type_control.module.css';

const types: readonly { readonly msgType: SearchFilters['msgType']; readonly label: string }[] = [
  { msgType: undefined, label: '全部' },
  { msgType: 'file', label: '文件' },
  { msgType: 'image', label: '图片' },
];

/** Which messages the search finds. */
export function TypeControl({ search }: { search: ChatSearch }) {
  const { msgType: chosen } = useValue(search.filters);
  const reduce = useMotionReduce();
  // The position goes to the stylesheet as `--at`: no type gives 0, 'image' gives 2.
  const place = { '--at': types.findIndex(({ msgType }) => msgType === chosen) };
  return (
    <div className={styles.track} style={place as CSSProperties} data-still={reduce || undefined}>
      {types.map(({ msgType, label }) => (
        <button
          key={label}
          type="button"
          className={styles.segment}
          aria-pressed={msgType === chosen}
          onClick={() => {
            // `narrow` starts a search at each call, so a press on the chosen segment is dropped.
            // An undefined `msgType` still overwrites the former one when the filters are merged.
            if (msgType !== chosen) search.narrow({ msgType });
          }}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

import { useRef, useState } from 'react';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { isEnter } from '../../widgets/keyboard/form_keyboard';
import styles from './share_search_box.module.css';

export function ShareSearchBox({
  onType,
  onFocus,
}: {
  onType: (text: string) => void;
  onFocus: () => void;
}) {
  const input = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  const type = (text: string) => {
    setTyped(text);
    onType(text);
  };
  return (
    <search className={styles.box}>
      <KelvoLineIcon kind="search" size={17} />
      <input
        ref={input}
        value={typed}
        placeholder="搜索"
        aria-label="搜索"
        inputMode="search"
        enterKeyHint="search"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        data-testid="share-search"
        onFocus={onFocus}
        onChange={({ currentTarget }) => type(currentTarget.value)}
        onKeyDown={(event) => {
          if (isEnter(event)) event.currentTarget.blur();
        }}
      />
      {typed !== '' && (
        <button
          type="button"
          className={styles.clear}
          aria-label="清除"
          data-testid="share-search-clear"
          onClick={() => {
            type('');
            input.current?.focus();
          }}
        >
          <KelvoLineIcon kind="circleX" size={17} />
        </button>
      )}
    </search>
  );
}

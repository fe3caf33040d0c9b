/*
 * Draws the row with the search field, the token of the chat, the clear button and the way out.
 * The input gets no value from React: SearchField writes to it through the ref, and the scope and
 * query read here just decide what is drawn around it. The token and the clear button go through
 * `field` and not straight to `search`, because the input's text must change together with the
 * search.
 */
import type { MouseEvent } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ExitHold } from '../../../motion/exit_out';
import { Pressable } from '../../../motion/pressable';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ChatSearch } from '../model/chat_search';
import type { SearchField } from '../model/search_field';
import styles from './search_bar.module.css';

/** Where the member types, with the chat that the search is bound to, and the way out. */
export function SearchBar({
  search,
  field,
  onClose,
}: {
  search: ChatSearch;
  field: SearchField;
  onClose: () => void;
}) {
  const scope = useValue(search.scope);
  const query = useValue(search.query);
  // Serves as the visible hint and as the input's accessible name, so both change when the chat is
  // left.
  const hint = scope === undefined ? '搜索' : '搜索聊天记录';
  return (
    <search className={styles.bar}>
      <div className={styles.field}>
        <span className={styles.icon}>
          <KelvoLineIcon kind="search" size={17} />
        </span>
        <ExitHold value={scope} shape="chip" className={styles.scope}>
          {(channelId) => <ScopeToken channelId={channelId} onClear={() => field.leaveScope()} />}
        </ExitHold>
        <div className={styles.text}>
          {/* Not a placeholder: the field of a chat's search is never quite empty. */}
          {query === '' && (
            <span className={styles.hint} aria-hidden>
              {hint}
            </span>
          )}
          <input
            ref={field.attach}
            aria-label={hint}
            inputMode="search"
            enterKeyHint="search"
            autoComplete="off"
            autoCorrect="off"
            spellCheck={false}
          />
        </div>
        <ClearSlot search={search} onClear={() => field.clear()} />
      </div>
      <Pressable
        kind="text"
        className={styles.cancel}
        onClick={() => {
          // Lets go of the focus, and with it an on-screen keyboard, before the closing starts.
          field.blur();
          onClose();
        }}
      >
        取消
      </Pressable>
    </search>
  );
}

/**
 * Names the chat being searched and offers to leave it. The button has no text of its own, so its
 * label says what a press does.
 */
function ScopeToken({ channelId, onClear }: { channelId: string; onClear: () => void }) {
  const channels = useProvider(DataProviders.channelRepository);
  // Looked up anew when the rows change, so a renamed chat shows its new name. A remark goes
  // before the name, an empty one gives way to it, and a chat not found gets a general label.
  const chat = useRead(channels.rowChanges, () => channels.channelOf(channelId));
  return (
    <div className={styles.token}>
      <span className={styles.label}>{chat ? chat.remark || chat.name : '本会话'}</span>
      <span className={styles.cross}>
        <KelvoLineIcon kind="x" size={12} />
      </span>
      <button
        type="button"
        className={styles.clearScope}
        aria-label="改为搜索全部"
        data-testid="search-scope-clear"
        onMouseDown={keepFocus}
        onClick={onClear}
      />
    </div>
  );
}

/** At the end of the field: the way to empty it, or the sign that newer results are on their way. */
function ClearSlot({ search, onClear }: { search: ChatSearch; onClear: () => void }) {
  // `refreshing` is set just while older results are on show, so a first search brings no spinner
  // here. The spinner takes the place of the clear button, which is not rendered meanwhile.
  const busy = useBusyGrace(useValue(search.refreshing));
  const hasText = useValue(search.query) !== '';
  if (busy) {
    return (
      <span className={styles.spinner}>
        <KelvoSpinLoader size={16} />
      </span>
    );
  }
  // An empty query is passed as undefined, not false, the same form that an absent scope has in
  // the bar above.
  return (
    <ExitHold value={hasText || undefined} shape="fade">
      {() => (
        <ArriveFade>
          <button
            type="button"
            className={styles.clear}
            aria-label="清除"
            data-testid="clear-on"
            onMouseDown={keepFocus}
            onClick={onClear}
          >
            <KelvoLineIcon kind="x" size={11} />
          </button>
        </ArriveFade>
      )}
    </ExitHold>
  );
}

/** A tap here would take the focus from the field, and the keyboard would go and come again. */
function keepFocus(event: MouseEvent): void {
  // Moving the focus is the default action of the mouse button going down. Preventing it does not
  // stop the click, so `onClick` still runs.
  event.preventDefault();
}

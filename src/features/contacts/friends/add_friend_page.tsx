/*
 * Lets the member type an account, search for it and see the outcome below the field. The bar and
 * the result share one `AccountSearch`: the bar passes on typed text and submits, and the result
 * draws whatever `state` holds. Typing goes to the search as well, because it can end a search
 * that is still running.
 */
import { useRef, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { StaleDim } from '../../../motion/stale_dim';
import { ClearButton } from '../../../widgets/controls/clear_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useLateFocus } from '../../../widgets/keyboard/use_late_focus';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { AccountSearch, accountOf } from './account_search';
import styles from './add_friend_page.module.css';
import { FoundUser } from './found_user';

/** Where the member finds somebody by their account. */
export function AddFriendPage() {
  const client = useProvider(DataProviders.restClient);
  const social = useProvider(DataProviders.friendSocialRepository);
  // Made once by the initializer and kept across renders, since a new instance would lose the card
  // and the round count.
  const [search] = useState(() => new AccountSearch({ client, social }));
  const field = useRef<HTMLInputElement>(null);
  // Touching the area of the results takes the focus from the field.
  const leaveField = () => field.current?.blur();
  return (
    <ContactsNavScaffold
      title="添加好友"
      titleAlways
      edgeAlways
      grouped
      stripHeight={52}
      strip={<SearchBar field={field} search={search} />}
    >
      <div className={styles.body} onPointerDown={leaveField}>
        <Result search={search} />
      </div>
    </ContactsNavScaffold>
  );
}

function SearchBar({
  field,
  search,
}: {
  field: React.RefObject<HTMLInputElement | null>;
  search: AccountSearch;
}) {
  const [text, setText] = useState('');
  // Typing and the clear button both come through here, so the search hears of either. Clearing
  // while "li" is searched for gives the empty account, which differs from "li" and puts the state
  // back to idle.
  const type = (next: string) => {
    setText(next);
    search.onTyped(next);
  };
  useLateFocus(field);
  return (
    <search>
      <form
        className={styles.bar}
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          // Text such as " @ " holds no account. Leaving here keeps the focus in the field, as
          // `search()` would do nothing with it.
          if (!accountOf(text)) return;
          field.current?.blur();
          void search.search(text);
        }}
      >
        <div className={styles.field}>
          <KelvoLineIcon kind="search" size={17} />
          <input
            ref={field}
            placeholder="完整账号"
            aria-label="完整账号"
            enterKeyHint="search"
            autoComplete="off"
            autoCapitalize="none"
            autoCorrect="off"
            spellCheck={false}
            data-testid="add-friend-input"
            value={text}
            onChange={({ target }) => type(target.value)}
          />
          {text && <ClearButton field={field} onClear={() => type('')} />}
        </div>
        <Pressable
          kind="text"
          type="submit"
          className={styles.go}
          disabled={!accountOf(text)}
          data-testid="add-friend-go"
        >
          搜索
        </Pressable>
      </form>
    </search>
  );
}

/**
 * Draws the state of the search. A hit stays on screen while the next search runs, so the spinner
 * appears when there was no hit before.
 */
function Result({ search }: { search: AccountSearch }) {
  const state = useValue(search.state);
  switch (state.phase) {
    case 'idle':
      return null;
    case 'searching':
      return (
        <div className={styles.status} role="status" aria-label="搜索中">
          <ArriveFade grace>
            <KelvoSpinLoader size={22} />
          </ArriveFade>
        </div>
      );
    case 'hit':
      // The token joins the id and the round, as in `u_1#2`. Finding the same person again changes
      // it, while a change of `stale` or `request` within the round does not.
      return (
        <StaleDim stale={state.stale}>
          <ArriveFade token={`${state.card.id}#${state.round}`}>
            <FoundUser hit={state} search={search} />
          </ArriveFade>
        </StaleDim>
      );
    // Covers a miss and a failure. The state object itself is the token, and a finished search
    // brings a new object even when its words are the same.
    default:
      return (
        <ArriveFade token={state}>
          <p className={styles.status} role="status">
            {state.phase === 'miss'
              ? `没有找到账号为「${state.account}」的用户`
              : '搜索失败，请稍后重试'}
          </p>
        </ArriveFade>
      );
  }
}

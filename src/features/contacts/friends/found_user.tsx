/*
 * Shows the person a search has found and offers to write to them or to ask for their friendship.
 * What the buttons look like follows from `hit.request`, which `AccountSearch` changes while a
 * request runs, so there is no second copy of that progress here. Failures are told in a report,
 * and the button is then ready for another try.
 */
import * as FailText from '../../../core/fail_text';
import { KelvoApiError } from '../../../core/kelvo_api_error';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { Pressable } from '../../../motion/pressable';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useContactChats } from '../chats/use_contact_chats';
import type { AccountHit, AccountSearch } from './account_search';
import styles from './found_user.module.css';

/**
 * Words for refusals that are known by their code. The key type admits `undefined`, so an error's
 * code can be looked up even if it has none; such a lookup finds nothing and the next choice of
 * words applies.
 */
const refusals: ReadonlyMap<string | undefined, string> = new Map([
  ['ALREADY_FRIENDS', '你们已经是好友了'],
  ['DUPLICATE_PENDING', '已发送过申请，等待对方通过'],
  ['FRIEND_TARGET_INVALID', '对方不能被添加为好友'],
]);

/** Who was found, and what the member can do about them. */
export function FoundUser({ hit, search }: { hit: AccountHit; search: AccountSearch }) {
  const { id, name, account, avatar, memberType } = hit.card;
  const isAgent = memberType === 'agent';
  // A search can also find the member's own account. Then a note takes the place of the buttons.
  const isSelf = useValue(useProvider(DataProviders.authStore)).memberId === id;
  return (
    <section className={styles.card}>
      <PersonAvatar person={{ id, name, avatar, isAgent }} size={72} />
      <div className={styles.name}>
        <h2>{name}</h2>
        {isAgent && <KelvoTag label="Agent" size="large" />}
      </div>
      <div className={styles.account}>{account && `@${account}`}</div>
      {isSelf ? (
        <p className={styles.note}>这是你自己</p>
      ) : (
        <Actions hit={hit} search={search} isAgent={isAgent} />
      )}
    </section>
  );
}

/**
 * The buttons for somebody other than the member. An agent gets no message button, and its request
 * is worded as an application with a note that its owner must agree.
 */
function Actions({
  hit: { card, request },
  search,
  isAgent,
}: {
  hit: AccountHit;
  search: AccountSearch;
  isAgent: boolean;
}) {
  const chats = useContactChats();
  const reports = useReports();
  const sending = request === 'sending';
  // The buttons are locked by `sending` itself, from the first moment; the spinner follows this
  // separate value.
  const spins = useBusyGrace(sending);
  const send = async () => {
    try {
      // Being friends at once is reported. For "sent" the check mark in place of the button is the
      // only sign, and `undefined` means that the state allowed no request, so nothing is said.
      const answer = await search.send();
      if (answer === 'accepted') reports.done(`你和${card.name}已互为好友`);
    } catch (error) {
      // The words are chosen in order: those for a known code, then the server's own, then a
      // general text. `ALREADY_FRIENDS`, for instance, gives "你们已经是好友了" even if the server sent
      // other words.
      const refusal = error instanceof KelvoApiError ? refusals.get(error.code) : undefined;
      reports.failed(refusal ?? FailText.wordsOf(error) ?? '操作失败，请稍后重试');
    }
  };
  // The send button shows for "none" and "sending", so a failed request, which goes back to
  // "none", brings it back. The chat is titled with the remark, or with the name where the remark
  // is empty.
  return (
    <>
      <div className={styles.actions}>
        {!isAgent && (
          <Pressable
            kind="chrome"
            foreground
            className={styles.action}
            disabled={sending}
            data-testid="add-friend-dm"
            onClick={() => chats.openPeer(card.id, card.remark || card.name)}
          >
            发消息
          </Pressable>
        )}
        {request === 'none' || sending ? (
          <Pressable
            kind="chrome"
            foreground
            className={`${styles.action} ${styles.primary}`}
            disabled={sending}
            data-testid="add-friend-send"
            onClick={() => void send()}
          >
            <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={18} />}>
              {isAgent ? '申请添加' : '添加好友'}
            </BusyLabel>
          </Pressable>
        ) : (
          <ArriveFade className={styles.done}>
            <KelvoLineIcon kind="check" size={18} />
            {request === 'accepted' ? '已互为好友' : '已发送申请'}
          </ArriveFade>
        )}
      </div>
      {isAgent && <p className={styles.note}>需要归属人同意</p>}
    </>
  );
}

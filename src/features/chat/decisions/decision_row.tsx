/*
 * Draws one decision in its folded and unfolded forms. Folded, it shows the question with the
 * prepared answer and any error under it; unfolded, it shows the options and then either the
 * notice that it was closed, with a button to acknowledge that, or the actions to locate and
 * dismiss. The draft comes in with the item, and the handlers call the sheet or the caller's
 * callbacks, so a row changes only when a new item is passed down. Writing and sending are not
 * done here; the row just shows how they stand.
 */
import { useRead, useValue } from '../../../core/use_value';
import { frozenText } from '../../../data/channels/decision_texts';
import { ArriveFade } from '../../../motion/arrive_fade';
import { FoldArrow, FoldReveal } from '../../../motion/fold';
import { PopScale } from '../../../motion/pop_scale';
import { Pressable } from '../../../motion/pressable';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import styles from './decision_row.module.css';
import type { DecisionSheetItem, DecisionSheetState } from './decision_sheet_state';
import { ageText, answerParts } from './decision_wording';

interface DecisionRowProps {
  readonly sheet: DecisionSheetState;
  readonly item: DecisionSheetItem;
  readonly expanded: boolean;
  onLocate(messageId: string): void;
  onDismiss(decisionId: string): void;
}

/** One decision: folded, the question and what is prepared as its answer; unfolded, all there is to it. */
export function DecisionRow(props: DecisionRowProps) {
  const { sheet, item, expanded } = props;
  const { decision, frozenState } = item.row;
  const { id, askerId, askerName, ask, createdAt } = decision;
  const isFrozen = frozenState !== undefined;
  // `||` rather than `??`, so that an empty name gets the general word for a colleague too.
  const name = askerName || '同事';
  // The age is worked out from the sheet's clock, which moves every 30 seconds, so it goes on
  // rising while nothing else in the row changes.
  const age = useRead(sheet.now, () => ageText(createdAt, sheet.now.value));
  // The question has no handler once it is unfolded, so a click cannot fold it; a row folds when
  // the sheet unfolds another one.
  return (
    <div className={styles.row} data-frozen={isFrozen || undefined}>
      <Pressable
        kind="chrome"
        className={styles.question}
        aria-label={`${name}问：${ask}`}
        aria-expanded={expanded}
        onClick={expanded ? undefined : () => sheet.expand(id)}
        data-expanded={expanded || undefined}
        data-testid={`decision-row-${id}`}
      >
        <span className={styles.head}>
          <PersonAvatar person={{ id: askerId, name, isAgent: true }} size={20} />
          <span className={styles.name}>{name}</span>
          <span className={styles.age}>{age}</span>
          <FoldArrow open={expanded} turns={0.5}>
            <KelvoLineIcon kind="down" size={16} />
          </FoldArrow>
        </span>
        <span className={styles.ask}>{ask}</span>
      </Pressable>
      {!expanded && <Prepared item={item} />}
      <FoldReveal open={expanded} dropWhenClosed>
        <Options sheet={sheet} item={item} />
        {isFrozen ? (
          <ArriveFade arrive={false} token={frozenState} className={styles.closed}>
            <KelvoLineIcon kind="check" size={16} />
            <span>{frozenText(frozenState, name)}</span>
            <Pressable
              kind="text"
              className={styles.action}
              onClick={() => sheet.acknowledge(id)}
              data-testid={`decision-ack-${id}`}
            >
              知道了
            </Pressable>
          </ArriveFade>
        ) : (
          <Actions {...props} />
        )}
      </FoldReveal>
    </div>
  );
}

/** What stands under a folded question: the answer that is ready, and why it could not be sent. */
function Prepared({ item }: { item: DecisionSheetItem }) {
  // `errorShort` falls back to the full error only when it is undefined. `error` must stay ahead
  // of it in the pattern, since a default can read only names that are already bound.
  const { decision, frozenState, sending, offline, error, errorShort = error } = item.row;
  const { picked, words } = answerParts(item);
  // A frozen row shows neither answer nor error while folded, even if its draft still holds
  // something.
  if (frozenState !== undefined) return null;
  const [option, own] = [picked && `选 ${picked}`, words];
  // With 是 picked and 明天 written, the label is 选 是，补一句 明天. With only one of them the label is that
  // part alone, and with neither it stays empty and the answer box is left out.
  const label = option && own ? `${option}，补一句 ${own}` : (option ?? own);
  return (
    <>
      {label && (
        <div
          className={styles.answer}
          role="img"
          aria-label={`已答：${label}`}
          data-sending={sending || undefined}
          data-testid={`decision-ans-${decision.id}`}
        >
          <KelvoLineIcon kind="check" size={14} strokeWidth={2.4} />
          <b>已答</b>
          <span className={styles.parts}>
            {option && <span className={styles.part}>{option}</span>}
            {option && own && <span>·</span>}
            {own && <span className={styles.part}>{own}</span>}
          </span>
        </div>
      )}
      {errorShort && (
        <div role="alert" data-testid={`decision-rowerr-${decision.id}`}>
          <ArriveFade token={errorShort} className={styles.error}>
            <KelvoLineIcon kind={offline ? 'wifiOff' : 'alert'} size={14} />
            <span>{errorShort}</span>
          </ArriveFade>
        </div>
      )}
    </>
  );
}

function Options({ sheet, item }: Pick<DecisionRowProps, 'sheet' | 'item'>) {
  const { row, draft } = item;
  const { id, ask, options, recommended } = row.decision;
  const isFrozen = row.frozenState !== undefined;
  // `useValue` stands first in the chain so that it runs on every render; after `isFrozen ||` it
  // would be skipped for frozen rows and break the order of hooks. For the same reason the return
  // for decisions without options comes after this line.
  const isLocked = useValue(sheet.view).batchSending || isFrozen || row.sending;
  if (!options) return null;
  // `pick` takes only an index and applies it to whichever decision is unfolded, so these options
  // have to belong to that one. A click on the checked option takes the choice back, unlike a
  // usual radio button. Locked options stay readable and only lose their handler.
  return (
    <div className={styles.options} role="radiogroup" aria-label={ask}>
      {options.map((option, index) => (
        <Pressable
          // biome-ignore lint/suspicious/noArrayIndexKey: options are what they are, and may be alike
          key={index}
          kind="chrome"
          delayed
          className={styles.option}
          role="radio"
          aria-checked={draft.choice === index}
          aria-label={index === recommended ? `${option}，推荐` : option}
          onClick={isLocked ? undefined : () => sheet.pick(index)}
          data-testid={`decision-opt-${id}-${index}`}
        >
          <span className={styles.optionText}>{option}</span>
          {index === recommended && <KelvoTag label="推荐" look="accent" />}
          <span className={styles.check}>
            {draft.choice === index && (
              <PopScale>
                <KelvoLineIcon kind="check" size={20} strokeWidth={2.4} />
              </PopScale>
            )}
          </span>
        </Pressable>
      ))}
    </div>
  );
}

function Actions({ sheet, item, onLocate, onDismiss }: DecisionRowProps) {
  const { id, messageId } = item.row.decision;
  // A batch blocks both actions. A single answer on its way blocks only dismissing, so the
  // original message can still be looked up meanwhile.
  const { batchSending } = useValue(sheet.view);
  return (
    <div className={styles.actions}>
      <Pressable
        kind="text"
        className={styles.action}
        onClick={batchSending ? undefined : () => onLocate(messageId)}
        data-testid={`decision-locate-${id}`}
      >
        <KelvoLineIcon kind="locate" size={16} />
        看原消息
      </Pressable>
      <Pressable
        kind="text"
        className={styles.action}
        onClick={batchSending || item.row.sending ? undefined : () => onDismiss(id)}
        data-testid={`decision-dismiss-${id}`}
      >
        忽略
      </Pressable>
    </div>
  );
}

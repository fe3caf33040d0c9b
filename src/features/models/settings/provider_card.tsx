/*
 * Renders one provider as a card: a head that opens the provider for editing, a row for each
 * model, and a last row that adds a model. The card keeps no copy of the provider; presses go to
 * `actions`, and the changed provider comes back as a prop. Model rows enter and leave through
 * `useMovingRows` and `RowCollapse`, as the cards themselves do on the page. A card whose id
 * equals `actions.created` also scrolls itself into view after a delay.
 */
import { useEffect, useEffectEvent, useRef } from 'react';
import * as GlyphUtil from '../../../core/glyph_util';
import { useMovingRows } from '../../../motion/list/moving_rows';
import { RowCollapse } from '../../../motion/list/row_collapse';
import { useMotionReduce } from '../../../motion/motion_scope';
import * as MotionTokens from '../../../motion/motion_tokens';
import { Pressable } from '../../../motion/pressable';
import type {
  ProviderConfigView,
  ProviderModelConfigView,
} from '../../../protocol/provider_config';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoGroupDivided } from '../../../widgets/rows/group_divided';
import { ModelRow } from './model_row';
import type { ModelTests } from './model_tests';
import styles from './provider_card.module.css';
import type { ModelActions } from './use_model_actions';

/** Where the names begin, and with them the lines between the rows. */
const inset = 68;

const modelIdOf = ({ id }: ProviderModelConfigView) => id;

/** A provider with its models. */
export function ProviderCard({
  provider,
  tests,
  actions,
}: {
  provider: ProviderConfigView;
  tests: ModelTests;
  actions: ModelActions;
}) {
  const { id, models } = provider;
  const card = useRef<HTMLDivElement>(null);
  // A deleted model stays in `shown` until its row has collapsed and `done` is called, so the text
  // for a card without models does not appear beside a row that is still leaving.
  const { shown, done } = useMovingRows(models, modelIdOf, true);
  // `actions.created` holds one id at a time, so creating another provider turns this flag off for
  // the card before it.
  useShowOnceGrown(card, id === actions.created);
  return (
    <div ref={card} className={styles.card}>
      <ProviderHead provider={provider} onClick={() => void actions.editProvider(provider)} />
      {shown.length === 0 && (
        <KelvoGroupDivided inset={inset}>
          <div className={styles.none}>还没有模型</div>
        </KelvoGroupDivided>
      )}
      {shown.map(({ key, row: model, born, leaving }) => (
        <RowCollapse key={key} born={born} leaving={leaving} onGone={() => done(key)}>
          <KelvoGroupDivided inset={inset}>
            <ModelRow
              model={model}
              tests={tests}
              onEdit={() => void actions.editModel(provider, model)}
              onTest={() => void actions.test(provider, model)}
            />
          </KelvoGroupDivided>
        </RowCollapse>
      ))}
      <KelvoGroupDivided inset={inset}>
        <Pressable
          kind="chrome"
          delayed
          className={styles.add}
          data-testid={`model-add-${id}`}
          onClick={() => void actions.newModel(provider)}
        >
          <span className={styles.addIcon}>
            <KelvoLineIcon kind="plus" size={14} />
          </span>
          添加模型
        </Pressable>
      </KelvoGroupDivided>
    </div>
  );
}

/**
 * The whole head is one button. Its `aria-label` stands in for the name, address and masked key
 * inside, so a screen reader announces the action instead.
 */
function ProviderHead({
  provider: { id, name, baseUrl, apiKeyMasked },
  onClick,
}: {
  provider: ProviderConfigView;
  onClick: () => void;
}) {
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.head}
      aria-label={`编辑厂商 ${name}`}
      data-testid={`provider-head-${id}`}
      onClick={onClick}
    >
      <span className={styles.tile}>{GlyphUtil.glyphOf(name).toUpperCase()}</span>
      <span className={styles.texts}>
        <span className={styles.name}>{name}</span>
        <span className={styles.address}>
          {baseUrl} · Key <span className={styles.key}>{apiKeyMasked}</span>
        </span>
      </span>
      <span className={styles.chevron}>
        <KelvoLineIcon kind="chevRight" size={18} strokeWidth={1.6} />
      </span>
    </Pressable>
  );
}

/** Scrolls a new card into sight. Before it has grown, the list ends above it. */
function useShowOnceGrown(card: React.RefObject<HTMLElement | null>, created: boolean) {
  const reduce = useMotionReduce();
  // An effect event reads the current `reduce` without being a dependency. Were `reduce` listed
  // below, a change of the motion setting would scroll to the card a second time.
  const show = useEffectEvent(() =>
    card.current?.scrollIntoView({ block: 'center', behavior: reduce ? 'instant' : 'smooth' }),
  );
  useEffect(() => {
    if (!created) return;
    const timer = setTimeout(() => show(), MotionTokens.base);
    // Clears the timer when the card unmounts or stops being the newest. If a second provider is
    // created before the delay is over, the first card's scroll is dropped and only the second one
    // moves the list.
    return () => clearTimeout(timer);
  }, [created]);
}

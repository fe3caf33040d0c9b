/*
 * Shows the models to pick from as titled groups of rows, or a loader, an error or a no-match text
 * in their place. ModelGroups reads the models and the subscriptions, filters both by the query
 * and hands each group to ModelGroup, which draws one ModelRow per model. The same ModelRowState
 * goes down unchanged to the rows, which derive their marks from it and report taps through its
 * onPick. Nothing here changes the choice itself: the check and the spinner move only when new
 * props arrive.
 */
import { type ReactNode, useId, useState } from 'react';
import { useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { Pressable } from '../../../motion/pressable';
import { KelvoTag } from '../../../widgets/controls/tag';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ModelChoice } from './model_choice';
import type { ModelPickerGroupVm, ModelPickerRowVm } from './model_picker_groups';
import * as ModelPickerGroups from './model_picker_groups';
import styles from './model_picker_list.module.css';
import { ModelVendorIcon } from './model_vendor_icon';

/** What rows need to know of the choice. */
export interface ModelRowState {
  /**
   * Compared with the ref of each row; while it is undefined, no row carries the check.
   */
  readonly currentRef: string | undefined;
  /** In place of the subtitle of the current model. */
  readonly currentSubtitle: string | undefined;
  /** The model that the agent is being changed to. */
  readonly pendingRef: string | undefined;
  /** The change takes long enough to show it. */
  readonly spins: boolean;
  /**
   * Called on each click with the whole row, also for the current or the pending model, so the
   * receiver has to cope with repeats.
   */
  onPick(row: ModelPickerRowVm): void;
}

/** The models by where they come from, or why there are none. */
export function ModelGroups({
  choice,
  query,
  row,
}: {
  choice: Pick<ModelChoice, 'models' | 'subscriptions'>;
  query: string;
  row: ModelRowState;
}) {
  const models = useValue(choice.models);
  const subscriptions = useValue(choice.subscriptions);
  const isReady = models.phase === 'ready';
  const [wereMissing, setWereMissing] = useState(false);
  // Set during render, so React renders again at once; the check of wereMissing ends that after
  // one round. It stays true from then on, which is how subscriptions that come after a ready but
  // empty list are told from those that were there at first.
  if (isReady && subscriptions.length === 0 && !wereMissing) setWereMissing(true);
  if (models.phase === 'loading') {
    return (
      <Centred>
        <ArriveFade grace>
          <KelvoSpinLoader size={20} />
        </ArriveFade>
      </Centred>
    );
  }
  if (models.phase === 'failed') {
    return (
      <Centred>
        <span className={styles.alert}>
          <KelvoLineIcon kind="alert" size={20} />
        </span>
        {models.error}
      </Centred>
    );
  }
  // Both hooks' values are read before the early returns above, but groups exist only in the ready
  // phase, so filtering has to wait until here.
  const found = ModelPickerGroups.filter(models.groups, query);
  const foundSubscriptions = ModelPickerGroups.filter(subscriptions, query);
  // A query of spaces alone is no search: it brings up no "none found" text and leaves the hint in
  // place.
  const isSearch = query.trim() !== '';
  if (isSearch && found.length + foundSubscriptions.length === 0) {
    return <Centred>{noneTitle(query.trim())}</Centred>;
  }
  // A group is known by the ref of its first row. When a filter removes that row the key changes,
  // and React mounts the group anew.
  const groupsOf = (groups: readonly ModelPickerGroupVm[]) =>
    groups.map((group) => <ModelGroup key={group.rows[0]?.ref} group={group} row={row} />);
  // The hint looks at the unfiltered groups, so a search can't make it appear. Late subscriptions
  // fade in only outside a search, where their coming back is due to the typing.
  return (
    <>
      {groupsOf(found)}
      {!isSearch && ModelPickerGroups.ownSourcesEmpty(models.groups) && (
        <p className={styles.hint}>
          还没有自己的模型：可在<b>「我 · 模型管理」</b>添加供应商，或加入提供共享模型的企业。
        </p>
      )}
      {foundSubscriptions.length > 0 && (
        <ArriveFade arrive={wereMissing && !isSearch}>{groupsOf(foundSubscriptions)}</ArriveFade>
      )}
    </>
  );
}

function noneTitle(query: string): string {
  return `没有名称包含「${query}」的模型`;
}

function Centred({ children }: { children: ReactNode }) {
  return (
    <div className={styles.centred} role="status">
      {children}
    </div>
  );
}

function ModelGroup({ group, row }: { group: ModelPickerGroupVm; row: ModelRowState }) {
  // Ties the section to its h3, with an id that stays unique however many groups are on the page.
  const heading = useId();
  const { title, badge, caption, rows } = group;
  return (
    <section aria-labelledby={heading}>
      <div className={styles.heading}>
        <h3 id={heading}>{title}</h3>
        {badge && <KelvoTag label={badge} size="small" />}
        {caption && <span className={styles.caption}>{caption}</span>}
      </div>
      <div className={styles.card}>
        {rows.map((model) => (
          <ModelRow key={model.ref} model={model} row={row} />
        ))}
      </div>
    </section>
  );
}

function ModelRow({ model, row }: { model: ModelPickerRowVm; row: ModelRowState }) {
  const { ref, name, vendorId } = model;
  // While a change is under way the old model can still be current, so one row shows the check and
  // another is pending. If both refs name the same row, the pending state hides its check.
  const isCurrent = ref === row.currentRef;
  const isPending = ref === row.pendingRef;
  // An empty currentSubtitle counts as none, and the model's own subtitle is shown.
  const subtitle = (isCurrent && row.currentSubtitle) || model.subtitle;
  return (
    <Pressable
      kind="chrome"
      delayed
      className={styles.row}
      data-pending={isPending || undefined}
      aria-pressed={isCurrent}
      aria-busy={isPending}
      onClick={() => row.onPick(model)}
    >
      <ModelVendorIcon vendorId={vendorId} size={20} />
      <span className={styles.words}>
        <span className={styles.name}>{name}</span>
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      {isPending && row.spins && <KelvoSpinLoader size={18} />}
      {isCurrent && !isPending && (
        <span className={styles.check}>
          <KelvoLineIcon kind="check" size={20} />
        </span>
      )}
    </Pressable>
  );
}

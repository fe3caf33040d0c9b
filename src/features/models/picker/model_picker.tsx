/*
 * Draws the sheet or popover in which a member picks a model, and carries the pick through to the
 * page's result. `ModelPicker` owns a `ModelChoice`, which reads the models and stores the change;
 * its notifiers drive what is shown. A tap on a row comes back through `ModelRowState` to `pick`,
 * which closes the page, refuses with a toast, or waits for the server. The search text is held
 * here too, as both the field and the list depend on it.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import * as FailText from '../../../core/fail_text';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useBusyGrace } from '../../../motion/busy_grace';
import { usePage, usePopGuard } from '../../../motion/pages/page_context';
import { useRestedTaps } from '../../../motion/pages/rested_taps';
import { Pressable } from '../../../motion/pressable';
import { currentRef, selfManaged } from '../../../protocol/model';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayHost, useToast } from '../../../widgets/overlays/overlay_context';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import type { ModelPickerRequest, PickedModel } from '../open';
import { ModelChoice } from './model_choice';
import styles from './model_picker.module.css';
import type { ModelPickerRowVm } from './model_picker_groups';
import { ModelGroups, type ModelRowState } from './model_picker_list';

const usualSub = '切换后立即生效；它正在进行的回复会中断并按新模型重来';

/** The models to choose from. While the agent changes to one of them, the page cannot be left. */
export function ModelPicker({
  title,
  request,
  popover = false,
  growsUp = false,
}: {
  title: string;
  request: ModelPickerRequest;
  /**
   * Also leaves out the close button in the head.
   */
  popover?: boolean;
  /** A popover that stands over its row: more content would push its top away. */
  growsUp?: boolean;
}) {
  const { current, subText = usualSub, currentSubOverride } = request;
  const client = useProvider(DataProviders.restClient);
  const reads = useProvider(DataProviders.steadyReads);
  // The request is spread in for its `agentId`, `officialLast` and `officialCap`.
  const choice = useOwned(() => new ModelChoice({ client, reads, ...request }));
  useEffect(() => void choice.load(), [choice]);
  const page = usePage<PickedModel>();
  const toast = useToast();
  const pending = useValue(choice.pending);
  const isBusy = pending !== undefined;
  const { tight } = useOverlayFrame();
  // Reaches the rows only as `spins`. Locking goes by `isBusy`, which holds from the moment the
  // change starts.
  const hasWaited = useBusyGrace(isBusy);
  usePopGuard(!isBusy);
  const isReady = useValue(choice.models).phase === 'ready';
  const [query, setQuery] = useState('');

  const refuse = (text: string) => toast.show('alert', text, { failed: true });
  const pick = async ({ ref, name }: ModelPickerRowVm) => {
    // Asks the notifier, not the `pending` of this render: `choice.pick` sets it at once, so a
    // second tap is stopped even before React has rendered again.
    if (choice.pending.value !== undefined) return;
    // Comes before the check on the host, so tapping the current model closes the page without a
    // refusal for self-managed agents as well. Popping without a value means that nothing changed.
    if (ref === currentRef(current)) return page?.pop();
    if (selfManaged(current)) return refuse('该 Agent 的模型由宿主自管，无法在此切换');
    try {
      // The page closes only after the server's answer. `pending` stays set on success, so further
      // taps are ignored while the page leaves. Without a page the optional call skips its
      // argument too, and no change is sent.
      page?.pop({ agent: await choice.pick(ref), name });
    } catch (error) {
      // `choice.pick` has cleared `pending` before it throws, so the page is usable again and the
      // member can choose another model.
      refuse(FailText.wordsOf(error) ?? '操作失败，请稍后重试');
    }
  };
  const row: ModelRowState = {
    currentRef: currentRef(current),
    currentSubtitle: currentSubOverride,
    pendingRef: pending,
    spins: hasWaited,
    onPick: (picked) => void pick(picked),
  };
  const restedTaps = useRestedTaps();
  return (
    <div
      ref={restedTaps}
      className={styles.picker}
      data-popover={popover || undefined}
      data-busy={isBusy || undefined}
      data-tight={tight || undefined}
    >
      <div className={styles.head}>
        {!popover && (
          <Pressable
            kind="chrome"
            className={styles.close}
            aria-label="关闭"
            disabled={isBusy}
            onClick={() => page?.maybePop()}
          >
            <KelvoLineIcon kind="x" size={20} />
          </Pressable>
        )}
        <h2>{title}</h2>
      </div>
      <p className={styles.sub}>{subText}</p>
      {isReady && <SearchField query={query} disabled={isBusy} onChange={setQuery} />}
      <ModelList choice={choice} query={query} row={row} steady={growsUp} />
    </div>
  );
}

/**
 * Passes on the text exactly as typed. Trimming is left to the search, otherwise a space could not
 * be typed between two words.
 */
function SearchField({
  query,
  disabled,
  onChange,
}: {
  query: string;
  disabled: boolean;
  onChange: (query: string) => void;
}) {
  return (
    <label className={styles.search}>
      <KelvoLineIcon kind="search" size={16} />
      <input
        enterKeyHint="search"
        autoComplete="off"
        placeholder="搜索模型"
        aria-label="搜索模型"
        data-testid="mp-search"
        value={query}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  );
}

/** With `steady`, the list keeps the height that it had before the models of subscriptions came. */
function ModelList({
  choice,
  query,
  row,
  steady,
}: {
  choice: ModelChoice;
  query: string;
  row: ModelRowState;
  steady: boolean;
}) {
  const list = useRef<HTMLDivElement>(null);
  // Undefined leaves the height to the stylesheet; a number fixes it.
  const [height, setHeight] = useState<number>();
  const { metrics } = useOverlayHost();
  const bottom = useRead(metrics, (metrics) => {
    const { navigationKeys, keyboard, viewPadding } = metrics.value;
    // With the keyboard up or navigation keys shown, no extra room is kept at the end. With a
    // bottom padding of 34 and neither of them, `--bottom` is 34px; a keyboard of 300 makes it
    // 0px.
    return navigationKeys || keyboard > 0 ? 0 : viewPadding.bottom;
  });
  // The height is taken when the notifier fires, before React draws the new groups. If the
  // subscriptions come before the other models, nothing is fixed, since the list would be frozen
  // at the height of its loading state.
  useEffect(
    () =>
      choice.subscriptions.listen(() => {
        // They are not on the page yet.
        if (steady && choice.models.value.phase === 'ready') setHeight(list.current?.offsetHeight);
      }),
    [choice, steady],
  );
  // Cut down the same way as in the group filter, so typing a space at the end, which finds the
  // same models, does not throw the list back to its top.
  const words = query.trim().toLowerCase();
  // A layout effect, so the new results are not painted first at the old scroll position.
  useLayoutEffect(() => {
    if (words !== undefined) list.current?.scrollTo(0, 0);
  }, [words]);
  return (
    <div
      ref={list}
      className={styles.list}
      style={{ height, '--bottom': `${bottom}px` } as CSSProperties}
      onTouchMove={hideKeyboard}
    >
      <ModelGroups choice={choice} query={query} row={row} />
    </div>
  );
}

/**
 * Runs when a finger moves over the list, so dragging through the results frees the room of the
 * keyboard, while a plain tap leaves the focus alone.
 */
function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}

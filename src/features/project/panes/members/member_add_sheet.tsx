/*
 * Draws the sheet in which candidates for a project are searched, ticked and added. One form
 * object, built from the given setup, holds the query, the candidates, the selection and the
 * error; the sheet and its list both subscribe to it, so input goes into the form and comes back
 * as a render. Loading starts after mounting. A submit that yields a count above zero pops the
 * page with that count, which is what the opener of the sheet waits for.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useValue } from '../../../../core/use_value';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { usePage, usePopGuard } from '../../../../motion/pages/page_context';
import { SkeletonSwap } from '../../../../motion/skeleton';
import type { ProjectView } from '../../../../protocol/project';
import { PersonAvatar } from '../../../../widgets/chat_row/person_avatar';
import { KelvoPillButton } from '../../../../widgets/controls/pill_button';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { SheetDrag } from '../../../../widgets/overlays/sheet_drag';
import { ProjectTile } from '../../marks/project_tile';
import { PickHead, PickRow } from '../pick_sheet_parts';
import { MemberAddForm, type MemberAddSetup } from './member_add_form';
import styles from './member_add_sheet.module.css';

/** Picks people and agents for a project; closes with how many were added. */
export function MemberAddSheet({
  project: { projectId, name },
  setup,
}: {
  project: ProjectView;
  setup: MemberAddSetup;
}) {
  // The number is what `pop` hands to the opener. The page may be absent, and then the closing
  // calls do nothing.
  const page = usePage<number>();
  const form = useOwned(() => new MemberAddForm(setup));
  // `void` keeps the promise from being returned, since React would take a returned value for a
  // cleanup function. The retry button in `Candidates` calls the same `load`.
  useEffect(() => void form.load(), [form]);
  const busy = useValue(form.busy);
  const count = useValue(form.selected).length;
  const error = useValue(form.error);
  // While a submit runs, the guard gets false, and the search field and both buttons of the head
  // are disabled too, so the selection being sent stays on show until the outcome is known.
  usePopGuard(!busy);
  const submit = async () => {
    // A result of 0 or none leaves the sheet open, with the form's error shown below the list.
    // With three added, the page pops with 3.
    const added = await form.submit();
    if (added) page?.pop(added);
  };
  // With `pad` the sheet stands 120 above the keyboard, so a keyboard of 300 gives a bottom of
  // 420, and it grows to 540 in width at most. Otherwise the frame supplies the bottom, and the
  // top keeps 10 more than the frame's own.
  const { pad, keyboard, top, sheetBottom, tight } = useOverlayFrame();
  return (
    <SheetDrag
      bottom={pad ? keyboard + 120 : sheetBottom}
      side={pad ? 0 : 8}
      top={pad ? 40 : top + 10}
      maxWidth={pad ? 540 : undefined}
      closingDistance={64}
    >
      <div className={styles.sheet} data-tight={tight || undefined}>
        <div className={styles.grabber} />
        <div className={styles.head}>
          <PickHead
            title="添加成员"
            action={count > 0 ? `添加 ${count} 位` : '添加'}
            enabled={count > 0}
            busy={busy}
            data-testid="pj-add-act"
            onClose={() => page?.maybePop()}
            onAction={() => void submit()}
          />
        </div>
        <div className={styles.destination}>
          <ProjectTile projectId={projectId} name={name} size="small" />
          <span>添加到「{name}」</span>
        </div>
        <label className={styles.search}>
          <KelvoLineIcon kind="search" size={17} />
          <input
            placeholder="搜索"
            aria-label="搜索"
            enterKeyHint="search"
            autoComplete="off"
            disabled={busy}
            data-testid="pj-add-search"
            onChange={({ target }) => form.type(target.value)}
          />
        </label>
        <div className={styles.body}>
          <Candidates form={form} />
        </div>
        {error && (
          <ArriveFade>
            <div className={styles.error} role="alert" data-testid="pj-add-error">
              <KelvoLineIcon kind="alert" size={16} />
              {error}
            </div>
          </ArriveFade>
        )}
      </div>
    </SheetDrag>
  );
}

/**
 * Turns `found` into one of four looks: 'failed' gives a retry, no value yet the loading line, an
 * empty list a sentence, and a filled list the rows.
 */
function Candidates({ form }: { form: MemberAddForm }) {
  const found = useValue(form.found);
  const existing = useValue(form.existing);
  const selected = useValue(form.selected);
  const query = useValue(form.query);
  // Has to come before the list is read: 'failed' is a string, which has a `length` but no `map`,
  // so the code below relies on its being ruled out here.
  if (found === 'failed') {
    return (
      <div className={styles.state} role="alert">
        无法加载联系人
        <KelvoPillButton label="重试" onClick={() => void form.load()} />
      </div>
    );
  }
  const loading = (
    <div className={styles.loading} role="status">
      <KelvoSpinLoader size={14} />
      正在加载…
    </div>
  );
  // The children are evaluated while `found` is still missing as well, hence the optional access
  // to it.
  return (
    <SkeletonSwap loading={!found} skeleton={loading}>
      {found?.length === 0 && (
        <div className={styles.state} role="status">
          {query ? '没有匹配的人' : '还没有可以添加的人'}
        </div>
      )}
      <div className={styles.card}>
        {found?.map((person) => {
          // Somebody already in the project is drawn as picked but can't be toggled. The second
          // line then reads like `device · 已在项目中`, or just `已在项目中` without a device, as the filter
          // drops empty parts before joining.
          const isTaken = existing.has(person.id);
          return (
            <PickRow
              key={person.id}
              id={person.id}
              lead={<PersonAvatar person={person} size={40} />}
              name={person.name}
              isAgent={person.isAgent}
              line={[person.deviceName, isTaken && '已在项目中'].filter(Boolean).join(' · ')}
              isPicked={isTaken || selected.includes(person.id)}
              isTaken={isTaken}
              data-testid={`pj-add-row-${person.id}`}
              onToggle={(id) => form.toggle(id)}
            />
          );
        })}
      </div>
    </SkeletonSwap>
  );
}

/*
 * Puts a `ProjectBindForm` on a sheet. The form is created with the sheet, starts loading in an
 * effect, and its fields are read one by one to choose between failure, loading, the empty notice
 * and the list. Taps on rows go to `toggle` and the head's action to `submit`. When every picked
 * group has been bound the page is popped with their number; after a failure the sheet stays open
 * and the error unfolds at the bottom.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useRead } from '../../../../core/use_value';
import { ArriveFade } from '../../../../motion/arrive_fade';
import { FoldReveal } from '../../../../motion/fold';
import { usePage, usePopGuard } from '../../../../motion/pages/page_context';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../../../widgets/overlays/overlay_frame';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import { MoreTail } from '../../../../widgets/rows/more_tail';
import { PickHead, PickRow } from '../pick_sheet_parts';
import { GroupBadge } from './group_badge';
import { sizeOf } from './group_text';
import { ProjectBindForm, type ProjectBindSetup } from './project_bind_form';
import styles from './project_bind_sheet.module.css';

/** Picks groups for a project; closes with how many were bound. */
export function ProjectBindSheet({ setup }: { setup: ProjectBindSetup }) {
  const page = usePage<number>();
  const form = useOwned(() => new ProjectBindForm(setup));
  // `load` marks itself as running before it first waits, so running the effect twice does not ask
  // for the page twice.
  useEffect(() => void form.load(), [form]);
  const isLoaded = useRead(form, (form) => form.isLoaded);
  const loadError = useRead(form, (form) => form.loadError);
  const hasMore = useRead(form, (form) => form.hasMore);
  const candidates = useRead(form, (form) => form.candidates);
  const selected = useRead(form, (form) => form.selected);
  const busy = useRead(form, (form) => form.busy);
  const error = useRead(form, (form) => form.error);
  // Ties leaving the sheet to `busy`, so that a run of binds is not left halfway.
  usePopGuard(!busy);
  // A first page may hold nothing but groups that cannot be offered while more pages follow.
  // Without `!hasMore` the empty notice would appear too early, and the action would turn into
  // '完成'.
  const isEmpty = isLoaded && candidates.length === 0 && !hasMore;
  const submit = async () => {
    const bound = await form.submit();
    // A failed run gives undefined, even if some groups were bound before the failure, so the
    // sheet stays open to show the error. After a full success the form remains busy, which makes
    // it ignore further taps and submits while the sheet closes.
    if (bound) page?.pop(bound);
  };
  const { pad, height, top, keyboard } = useOverlayFrame();
  // On a phone the top inset and the keyboard reduce the room: a height of 800 with a top of 40
  // and a keyboard of 300 leaves 800 - 40 - 53 - 300 = 407. At a height of 400 the same sum gives
  // 7, and the floor of 56 applies.
  const highest = Math.max(56, pad ? height - 195 : height - top - 53 - keyboard);
  return (
    <div className={styles.sheet} style={{ maxHeight: highest }}>
      <PickHead
        title="绑定群聊"
        action={isEmpty ? '完成' : selected.length > 0 ? `绑定 ${selected.length} 个群` : '绑定'}
        busyAction="正在绑定"
        enabled={isEmpty || selected.length > 0}
        busy={busy}
        data-testid="pbs-action"
        onClose={() => page?.maybePop()}
        onAction={() => (isEmpty ? page?.maybePop() : void submit())}
      />
      <div className={styles.body}>
        {loadError && (
          <ContactsStateZone
            icon={<KelvoLineIcon kind="alert" size={26} />}
            title="无法加载群聊"
            text={loadError}
            failed
            top={24}
            onRetry={() => form.load()}
          />
        )}
        {!isLoaded && !loadError && (
          <ArriveFade grace>
            <div className={styles.loading} role="status">
              <KelvoSpinLoader size={14} />
              正在加载…
            </div>
          </ArriveFade>
        )}
        {isEmpty && (
          <ContactsStateZone
            icon={<KelvoLineIcon kind="users" size={28} />}
            title="没有可以绑定的群聊"
            text="你所在的群都已经绑定到这个项目，或者你还没有加入群聊。先在会话里发起一个群，再回来绑定。"
            top={24}
          />
        )}
        {candidates.length > 0 && (
          <fieldset className={styles.card} aria-label="可绑定的群聊">
            {candidates.map(({ channel, blocked }) => (
              <PickRow
                key={channel.id}
                id={channel.id}
                lead={<GroupBadge group={channel} />}
                name={channel.name || '群聊'}
                line={blocked ?? sizeOf(channel)}
                isPicked={selected.includes(channel.id)}
                isTaken={blocked !== undefined}
                data-testid={`pbs-row-${channel.id}`}
                onToggle={(id) => form.toggle(id)}
              />
            ))}
          </fieldset>
        )}
        {hasMore && <More form={form} />}
        {candidates.length > 0 && !hasMore && candidates.every(({ blocked }) => blocked) && (
          <p className={styles.note}>没有可以绑定的群：列表里的群都已绑定到其他项目</p>
        )}
      </div>
      <ErrorFold>{error}</ErrorFold>
    </div>
  );
}

/**
 * One `load` serves both for going on and for trying again, because the form keeps its cursor when
 * a page fails. For the same reason `hasMore` stays true, and this tail remains in place to offer
 * the retry.
 */
function More({ form }: { form: ProjectBindForm }) {
  const failed = useRead(form, (form) => form.moreFailed);
  const candidates = useRead(form, (form) => form.candidates);
  const load = () => void form.load();
  return <MoreTail loaded={candidates} failed={failed} onMore={load} onRetry={load} />;
}

/** Keeps its last text while it closes. */
function ErrorFold({ children }: { children: ReactNode }) {
  const [last, setLast] = useState(children);
  // Sets state while rendering, so React renders again at once with the new text; comparing with
  // `last` prevents an endless loop. When the error goes from 'A' to undefined, `last` stays 'A'
  // and the fold closes over its text instead of over an empty line.
  if (children && children !== last) setLast(children);
  return (
    <FoldReveal open={Boolean(children)}>
      <div className={styles.error} role="alert">
        <KelvoLineIcon kind="alert" size={14} />
        <span>{last}</span>
      </div>
    </FoldReveal>
  );
}

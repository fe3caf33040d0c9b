/*
 * Gives the skills page its actions: open a skill, and from there uninstall it, restore one from
 * the archive, or install a new one. Each action runs under one shared lock, talks to the server,
 * reports the outcome and then brings the list up to date. While a request runs, the key of its
 * row is exposed as `opening` or `restoring`; after a change, `landed` holds the key of the row
 * that is new.
 */
import { useRef, useState } from 'react';
import { useIsShown } from '../../core/use_is_shown';
import { useProvider } from '../../core/use_provider';
import { answerOnce } from '../../data/answer_once';
import * as DataProviders from '../../data/data_providers';
import { keptEdits } from '../../data/kept_edits';
import type { ProjectPagedList } from '../../data/project_paged_list';
import { useTapPlace } from '../../motion/use_tap_place';
import { locatorOf, type SkillItemView } from '../../protocol/skill';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import { useReports } from '../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../widgets/pages/use_offline_guard';
import { SkillDetailSheet } from './detail/skill_detail_sheet';
import { SkillInstallSheet } from './install/skill_install_sheet';
import { SkillInstaller } from './install/skill_installer';
import * as SkillText from './skill_text';

export type SkillList = ProjectPagedList<SkillItemView>;
export type SkillActions = ReturnType<typeof useSkillActions>;

/** What the member can do on the page, one thing at a time. */
export function useSkillActions(list: SkillList) {
  const client = useProvider(DataProviders.restClient);
  const overlays = useOverlays();
  const reports = useReports();
  const isOffline = useOfflineGuard();
  const isShown = useIsShown();
  const noteTap = useTapPlace();
  // A ref and not state, because it must be true at once: a second tap can come before the next
  // render.
  const busy = useRef(false);
  /** Keys of the rows that wait for the server. */
  const [waiting, setWaiting] = useState<{ opening?: string; restoring?: string }>({});

  const kept = useProvider(keptEdits);
  // Made once and kept for the life of the page, so each opening of the install sheet gets the
  // same installer.
  const [installer] = useState(() => new SkillInstaller(client, list, kept));

  /** The row that came after an action: it is to be seen. */
  const [landed, setLanded] = useState<string>();

  // A tap during another action is dropped, not queued. The lock is held while a sheet is open
  // too, and `finally` frees it even when the action throws.
  const alone = async (act: () => Promise<void>) => {
    if (busy.current) return;
    busy.current = true;
    await act().finally(() => {
      busy.current = false;
    });
  };
  /** Undefined when there is nothing more to do: it failed, or the page is gone. */
  async function ask<T>(wait: typeof waiting, call: Promise<T>, failed: string) {
    setWaiting(wait);
    try {
      const answer = await call;
      // The answer is wrapped so that success can be told from failure. `restore` passes a call
      // that resolves to undefined, and `{ answer: undefined }` still counts as true.
      return isShown() ? { answer } : undefined;
    } catch (error) {
      reports.failed(`${failed}：${SkillText.errText(error)}`);
      return undefined;
    } finally {
      setWaiting({});
    }
  }
  /** Into the archive or out of it. Where only the answer was lost, the list tells that it is done. */
  async function changePlace(skill: SkillItemView, change: Promise<unknown>) {
    await answerOnce(list.changing(change), async () => {
      await list.ensure();
      // The key contains the archive flag, so a skill that has moved no longer appears under its
      // old key. If the list has an error, or the old key is still there, the result is true and
      // the change is not taken as done.
      const isAsBefore = list.items.map(SkillText.keyOf).includes(SkillText.keyOf(skill));
      return list.lastError !== undefined || isAsBefore;
    });
  }
  /** From the skills in use to the archive, or back. */
  async function move(skill: SkillItemView, done: string) {
    reports.done(`${done}「${skill.name}」，对 Agent 下一轮会话生效`);
    // Takes the old row away at once, before the refresh in `land` brings the skill back under its
    // other key.
    list.remove(SkillText.keyOf(skill));
    await land();
  }
  async function land() {
    // The keys must be noted before the refresh. With a and b known and a, c and b afterwards, c
    // has landed; if no key is new, the earlier mark is cleared.
    const known = new Set(list.items.map(SkillText.keyOf));
    await list.refresh();
    setLanded(list.items.map(SkillText.keyOf).find((key) => !known.has(key)));
  }

  return {
    ...waiting,
    landed,
    open: (skill: SkillItemView) =>
      alone(async () => {
        // Has to be taken at the tap, before the wait; it is asked again once the detail has
        // arrived, and no sheet opens if it says no.
        const isInSight = noteTap();
        const opening = SkillText.keyOf(skill);
        const call = list.changing(client.getSkillDetail(locatorOf(skill)));
        const detail = await ask({ opening }, call, '读取技能详情失败');
        if (!detail || !isInSight()) return;
        const uninstalled = await overlays.showSheet<boolean>((page) => (
          <SkillDetailSheet
            page={page}
            detail={detail.answer}
            usage={skill.usage}
            uninstall={() => changePlace(skill, client.uninstallSkill(locatorOf(skill)))}
          />
        ));
        // The sheet has already run the uninstall through `changePlace`; only the list and the
        // report are left to do here.
        if (uninstalled && isShown()) await move(skill, '已卸载');
      }),
    restore: (skill: SkillItemView) =>
      alone(async () => {
        if (isOffline()) return;
        const restoring = SkillText.keyOf(skill);
        const call = changePlace(skill, client.restoreSkill(locatorOf(skill)));
        if (await ask({ restoring }, call, '恢复失败')) await move(skill, '已恢复');
      }),
    install: () =>
      alone(async () => {
        if (isOffline()) return;
        const name = await overlays.showSheet<string>((page) => (
          <SkillInstallSheet page={page} installer={installer} />
        ));
        // Undefined means that nothing was installed. An empty string is a success without a known
        // name and gets the general wording below.
        if (name === undefined || !isShown()) return;
        const installed = name ? `技能「${name}」已安装` : '技能已安装';
        reports.done(`${installed}，对 Agent 下一轮会话生效`);
        await land();
      }),
  };
}

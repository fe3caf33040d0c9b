import { useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useBusyGrace } from '../../../motion/busy_grace';
import { BusyLabel } from '../../../motion/busy_label';
import { usePopGuard } from '../../../motion/pages/page_context';
import type { PageEntry } from '../../../motion/pages/page_stack';
import type {
  SkillDetailView,
  SkillItemView,
  SkillUsageSummaryView,
} from '../../../protocol/skill';
import { KelvoGlassButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { KelvoMarkdownView } from '../../../widgets/markdown/kelvo_markdown_view';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useReports } from '../../../widgets/overlays/use_reports';
import { useOfflineGuard } from '../../../widgets/pages/use_offline_guard';
import { KelvoGroupSection } from '../../../widgets/rows/group_section';
import { KelvoPressableRow } from '../../../widgets/rows/pressable_row';
import * as SkillText from '../skill_text';
import { SkillWarnings } from '../skill_warnings';
import { stripFrontMatter } from './front_matter';
import styles from './skill_detail_sheet.module.css';
import { SkillFigures } from './skill_figures';
import { SkillUsage } from './skill_usage';

/** All about a skill, and the way to uninstall it; closed with true when that was done. */
export function SkillDetailSheet({
  page,
  detail: { item, content, diagnostics },
  usage,
  uninstall,
}: {
  page: PageEntry<boolean>;
  detail: SkillDetailView;
  uninstall: () => Promise<unknown>;
  usage: SkillUsageSummaryView | undefined;
}) {
  const [uninstalling, setUninstalling] = useState(false);
  usePopGuard(!uninstalling);
  const used = usage && usage.readCount > 0 ? usage : undefined;
  return (
    <div className={styles.sheet} style={{ maxHeight: useMostHeight() }}>
      <header className={styles.bar}>
        <KelvoGlassButton
          flat
          label="关闭"
          icon={<KelvoLineIcon kind="x" size={22} />}
          data-testid="skill-detail-close"
          onClick={() => page.maybePop()}
        />
        <h2 className={styles.title}>技能详情</h2>
      </header>
      <div className={styles.body}>
        <Identity skill={item} />
        <SkillFigures skill={item} used={used} />
        {diagnostics.length > 0 && <SkillWarnings title="诊断" texts={diagnostics} />}
        <KelvoGroupSection title="SKILL.md">
          <div className={styles.document} data-testid="skill-detail-md">
            <KelvoMarkdownView
              messageId={`skill-md:${SkillText.keyOf(item)}`}
              text={stripFrontMatter(content)}
            />
          </div>
        </KelvoGroupSection>
        {used && <SkillUsage dirName={item.dirName} />}
        <KelvoGroupSection title="位置">
          <div className={styles.place}>
            <div>目录 {item.dirName}</div>
            <div>路径 {item.location}</div>
          </div>
        </KelvoGroupSection>
        {!item.archived && (
          <Uninstall
            skill={item}
            busy={uninstalling}
            onBusy={setUninstalling}
            uninstall={uninstall}
            onDone={() => page.pop(true)}
          />
        )}
      </div>
    </div>
  );
}

/** Of the window stay free: what is above the sheet, its grabber, and what is below it. */
function useMostHeight(): number {
  const { pad, height, top, sheetBottom } = useOverlayFrame();
  return height - (top + 10) - 11 - (pad ? 120 : sheetBottom);
}

function Identity({ skill }: { skill: SkillItemView }) {
  const facts = ['技能', SkillText.levelText(skill)];
  if (skill.disableModelInvocation) facts.push('手动挡');
  if (skill.archived) facts.push('已归档');
  return (
    <div className={styles.identity}>
      <span className={styles.tile}>
        <KelvoLineIcon kind="book" size={30} />
      </span>
      <h3 className={styles.name}>{skill.name}</h3>
      {facts.join(' · ')}
    </div>
  );
}

const uninstallText =
  '卸载即收回这份「培训教材」：技能移入归档区，对 Agent 的下一轮会话生效（进行中的会话不受影响）；文件不会被物理删除，可随时在「已归档」区恢复。';

function Uninstall({
  skill,
  busy,
  onBusy,
  uninstall,
  onDone,
}: {
  skill: SkillItemView;
  busy: boolean;
  onBusy: (busy: boolean) => void;
  uninstall: () => Promise<unknown>;
  onDone: () => void;
}) {
  const overlays = useOverlays();
  const reports = useReports();
  const isOffline = useOfflineGuard();
  const isShown = useIsShown();
  const spinning = useBusyGrace(busy);
  const ask = async () => {
    if (busy || isOffline()) return;
    const note = skill.level === 'builtin' ? '内置技能卸载后不会随版本更新自动恢复。' : '';
    const agreed = await overlays.confirmDanger({
      title: `卸载「${skill.name}」？`,
      message: uninstallText + note,
      confirmLabel: '卸载',
    });
    if (!agreed || !isShown()) return;
    onBusy(true);
    try {
      await uninstall();
      if (isShown()) onDone();
    } catch (error) {
      if (!isShown()) return;
      onBusy(false);
      reports.failed(`卸载失败：${SkillText.errText(error)}`);
    }
  };
  return (
    <KelvoGroupSection>
      <KelvoPressableRow
        aria-busy={busy || undefined}
        data-testid="skill-detail-uninstall"
        onClick={() => void ask()}
      >
        <span className={styles.uninstall}>
          <BusyLabel busy={spinning} indicator={<KelvoSpinLoader size={18} />}>
            卸载
          </BusyLabel>
        </span>
      </KelvoPressableRow>
    </KelvoGroupSection>
  );
}

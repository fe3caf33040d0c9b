import { useEffect, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { keptEdits } from '../../../data/kept_edits';
import { ArriveFade } from '../../../motion/arrive_fade';
import { PreserveSwitcher } from '../../../motion/content_swap';
import { ExitHold } from '../../../motion/exit_out';
import { usePage, usePopGuard } from '../../../motion/pages/page_context';
import { SkeletonBreath } from '../../../motion/skeleton';
import { usePane } from '../../../widgets/duo/duo_top_bar';
import { giveUpQuestion } from '../../../widgets/forms/give_up_question';
import { SavedTag } from '../../../widgets/forms/text_edit_parts';
import { useSaveFailure } from '../../../widgets/forms/use_save_failure';
import { KelvoGlassButton, KelvoGlassTextButton } from '../../../widgets/glass/glass_button';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoMarkdownView } from '../../../widgets/markdown/kelvo_markdown_view';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { AgentPageHead } from '../agent_page_head';
import { AgentSegment } from '../agent_segment';
import type { AgentArchiveCell } from '../archive/agent_archive_cell';
import type { AgentPageProps } from '../open';
import { AgentPromptController } from './agent_prompt_controller';
import styles from './agent_prompt_page.module.css';
import { PromptEditor } from './prompt_editor';

const segments = [
  { value: 'preview', label: '预览', testId: 'prompt-seg-preview' },
  { value: 'edit', label: '编辑', testId: 'prompt-seg-edit' },
] as const;

/** The place of the button that saves, which the word that it is saved takes for a moment. */
const saveWidth = 90;
/** In a narrower page there is no more room beside the switch than for the word. */
const roomyPage = 430;

/** What an agent is told to be: its owner reads it, and rewrites it. */
export function AgentPromptPage({ cell }: AgentPageProps) {
  const controller = usePrompt(cell);
  const phase = useValue(controller.phase);
  const mode = useValue(controller.mode);
  const leave = useLeave(controller);
  const [cameLate] = useState(phase !== 'ready');
  const isReady = phase === 'ready';
  const edits = isReady && mode === 'edit';
  const cameBack = useValue(controller.cameBack);
  return (
    <ContactsNavScaffold
      title="角色设定"
      middle={
        isReady && (
          <AgentSegment
            segments={segments}
            chosen={mode}
            onPick={(next) => controller.switchMode(next)}
          />
        )
      }
      leading={<Leading controller={controller} onCancel={() => void leave()} />}
      trailing={isReady && <Save controller={controller} />}
      trailingWidth={edits ? saveWidth : 0}
    >
      {isReady ? (
        <ArriveFade arrive={cameLate}>
          <ArriveFade key={mode} arrive={cameBack}>
            {edits ? (
              <PromptEditor controller={controller} />
            ) : (
              <Preview controller={controller} agentId={cell.agentId} />
            )}
          </ArriveFade>
        </ArriveFade>
      ) : (
        <div className={styles.document}>
          <AgentPageHead agentId={cell.agentId} line="角色设定" />
          {phase === 'failed' ? (
            <ContactsStateZone
              failed
              icon={<KelvoLineIcon kind="alert" size={28} />}
              title="没能读取角色设定"
              text="请检查网络后重试。"
              top={96}
              onRetry={() => controller.load()}
              data-testid="prompt-error"
              retryTestId="prompt-retry"
            />
          ) : (
            <Skeleton />
          )}
        </div>
      )}
    </ContactsNavScaffold>
  );
}

function usePrompt(cell: AgentArchiveCell): AgentPromptController {
  const auth = useProvider(DataProviders.authStore);
  const kept = useProvider(keptEdits);
  const page = usePage();
  const controller = useOwned(
    () =>
      new AgentPromptController({
        memberId: auth.value.memberId ?? '',
        cell,
        kept,
      }),
  );
  useEffect(() => {
    const end = controller.phase.listen((phase) => {
      if (phase === 'denied') page?.pop();
    });
    void controller.start();
    return end;
  }, [controller, page]);
  return controller;
}

/** Asks before what is not saved is thrown away; on the way back, the page closes then. */
function useLeave(controller: AgentPromptController): () => Promise<boolean> {
  const page = usePage();
  const overlays = useOverlays();
  const isShown = useIsShown();
  const dirty = useValue(controller.edit.dirty);
  const isSaving = useValue(controller.save) === 'saving';
  const discard = async () => {
    const agreed = await overlays.confirmDanger(giveUpQuestion, controller.edit.dirty);
    if (!agreed || !isShown()) return false;
    controller.discard();
    return true;
  };
  // What is on its way to the server can't be given up any more, and the answer may never come.
  usePopGuard(!dirty || isSaving, () => void discard().then((agreed) => agreed && page?.pop()));
  return discard;
}

function Leading({
  controller,
  onCancel,
}: {
  controller: AgentPromptController;
  onCancel: () => void;
}) {
  const page = usePage();
  const mode = useValue(controller.mode);
  const dirty = useValue(controller.edit.dirty);
  const save = useValue(controller.save);
  const cancels = mode === 'edit' && dirty && save === 'idle';
  return (
    <PreserveSwitcher swapKey={cancels}>
      {cancels ? (
        <KelvoGlassTextButton label="取消" data-testid="prompt-cancel" onClick={onCancel} />
      ) : (
        <KelvoGlassButton
          label="返回"
          icon={<KelvoLineIcon kind="back" size={22} />}
          data-testid="prompt-back"
          onClick={() => page?.maybePop()}
        />
      )}
    </PreserveSwitcher>
  );
}

function Save({ controller }: { controller: AgentPromptController }) {
  const save = useValue(controller.save);
  const mode = useValue(controller.mode);
  const { left, right } = usePane();
  const tellFailure = useSaveFailure('没能保存角色设定');
  const commit = async () => {
    const failure = await controller.commit();
    if (failure) tellFailure(failure);
  };
  const isSaved = save === 'saved';
  return (
    <div className={styles.save} data-narrow={right - left < roomyPage || undefined}>
      <ExitHold value={isSaved || undefined} shape="chip">
        {() => <SavedTag data-testid="prompt-saved" />}
      </ExitHold>
      {mode === 'edit' && !isSaved && (
        <KelvoGlassTextButton
          primary
          label="保存"
          busy={save === 'saving'}
          data-testid="prompt-save"
          onClick={() => void commit()}
        />
      )}
    </div>
  );
}

function Preview({ controller, agentId }: { controller: AgentPromptController; agentId: string }) {
  const agent = useValue(controller.agent);
  const prompt = agent?.prompt ?? '';
  return (
    <div className={styles.document}>
      <AgentPageHead agentId={agentId} agent={agent} line="角色设定" />
      {prompt.trim() ? (
        <div className={styles.prompt}>
          <KelvoMarkdownView messageId={`agent-prompt-${agentId}`} text={prompt} />
        </div>
      ) : (
        <ContactsStateZone
          icon={<KelvoLineIcon kind="fileText" size={28} />}
          title="还没有角色设定"
          text="切到「编辑」写下它的角色、职责与说话风格——支持 Markdown，保存后自下次会话起生效。"
          top={96}
          data-testid="prompt-empty"
        />
      )}
    </div>
  );
}

function Skeleton() {
  return (
    <SkeletonBreath>
      <div className={styles.skeleton} aria-hidden data-testid="prompt-skeleton">
        {[86, 64, 92, 48, 85, 63].map((width) => (
          <div key={width} style={{ width: `${width}%` }} />
        ))}
      </div>
    </SkeletonBreath>
  );
}

/*
 * Shows two texts of a project, its background and the member's own local environment, each with a
 * read failure, an empty state and a way into the editor. Both panes hand the editor a
 * `ProjectTextEdit`, which says how to save the text and how to follow what is saved elsewhere.
 * They don't put a saved text into their own state: they show what the card or the local
 * environment feed tells them. A finished edit only raises a counter, which makes the text fade in
 * again.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useValue } from '../../../../core/use_value';
import { SkeletonSwap } from '../../../../motion/skeleton';
import type { ProjectTextEdit } from '../../../../widgets/forms/project_text_edit';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { ContactsStateZone } from '../../../../widgets/pages/contacts_state_zone';
import type { ProjectPaneProps } from '../../detail/project_panes';
import { LocalEnv } from './local_env';
import { ProjectDocFrame } from './project_doc_frame';
import styles from './project_doc_pane.module.css';
import * as ProjectDocText from './project_doc_text';
import { useTextEditor } from './use_text_editor';

/** What the project is about, for everybody in it and for the agents that work there. */
export function ProjectBackgroundPane({ controller, embedded }: ProjectPaneProps) {
  const { projectId, repository } = controller;
  const card = useValue(controller.card);
  const failed = useValue(controller.cardFailed);
  const { govern } = useValue(controller.access);
  const { saves, edit } = useEditing();
  useEffect(() => controller.ensureCard(), [controller]);
  // Early returns start only here, after the last hook, since React needs the same hooks in the
  // same order on each render.
  if (failed) {
    return (
      <ReadFailure
        title="项目背景没能读取"
        text="网络或服务暂时不可用，没能取回项目背景。重试不会改动已保存的内容。"
        onRetry={() => controller.loadCard()}
        data-testid="doc-background-fail"
      />
    );
  }
  if (!card) return null;
  const { background } = card;
  const onEdit = () =>
    edit({
      id: `${projectId}.background`,
      title: '项目背景',
      initial: background,
      follow: (onSaved) =>
        repository.watchCard(projectId, { onValue: (card) => onSaved(card.background) }),
      hint: '写下项目背景：业务是什么、团队怎么协作、有哪些红线与工程习惯——支持 Markdown，保存后注入给项目内全部数字同事。',
      monospace: true,
      discardTitle: '放弃对项目背景的修改？',
      // A saved text of nothing but white space counts as not filled in, the same test by which
      // the frame picks its empty state.
      note: (dirty, saved) => ProjectDocText.bgMeta(dirty, saved.trim() === ''),
      save: (text) => repository.updateProject(projectId, { background: text }),
      failText: '没能保存项目背景，请检查网络后重试',
    });
  return (
    <Column embedded={embedded}>
      <ProjectDocFrame
        id={`project-doc-background-${projectId}`}
        text={background}
        editLabel="编辑项目背景"
        onEdit={govern ? onEdit : undefined}
        saves={saves}
        emptyTitle="还没有项目背景"
        emptyText={
          govern
            ? '点「编辑」补全项目背景——保存后展示给项目里的每个人，并注入项目内全部数字同事的会话。'
            : '项目治理者补全背景后，这里会展示给项目里的每个人；项目内全部数字同事的会话也会自动注入这段背景。'
        }
      />
    </Column>
  );
}

/** What only the member's own agents are told: where things are on the computer that they work on. */
export function ProjectLocalEnvPane({ controller, embedded }: ProjectPaneProps) {
  const { member } = useValue(controller.access);
  // LocalEnvPane isn't even mounted for somebody who is no member, so no local environment is
  // requested for them.
  return member && <LocalEnvPane controller={controller} embedded={embedded} />;
}

function LocalEnvPane({ controller: { projectId, repository }, embedded }: ProjectPaneProps) {
  const env = useOwned(() => new LocalEnv(repository, projectId));
  // `void` drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void env.load(), [env]);
  const value = useValue(env.value);
  const failed = useValue(env.failed);
  const { saves, edit } = useEditing();
  if (failed) {
    return (
      <ReadFailure
        title="本地环境没能读取"
        text="网络或服务暂时不可用，没能取回你的本地环境。重试不会改动已保存的内容。"
        onRetry={() => env.load()}
        data-testid="doc-env-fail"
      />
    );
  }
  // Until the first answer `value` is undefined and the text falls back to ''. That isn't shown as
  // an empty document, because the skeleton stands in while `value` is missing.
  const { localEnvPrompt: text = '', updatedAt } = value ?? {};
  // A blank text shows no time even when `updatedAt` is there, so that the frame doesn't speak of
  // a save next to its empty state.
  const savedAt = text.trim() ? updatedAt : undefined;
  // The open editor calls this later than this render, so it reads the notifier at that moment and
  // not the captured `value`; the time of a new save shows up once the feed has brought it.
  const timeOf = (saved: string) => (saved.trim() ? env.value.value?.updatedAt : undefined);
  const onEdit = () =>
    edit({
      id: `${projectId}.localEnv`,
      title: '本地环境',
      initial: text,
      // The unsubscribe function is passed on to the editor, which ends this second watch when it
      // closes; the pane's own watch in `env` goes on.
      follow: (onSaved) =>
        repository.watchLocalEnv(projectId, {
          onValue: ({ localEnvPrompt = '' }) => onSaved(localEnvPrompt),
        }),
      hint: '示例：增长分析仓库在 /Users/quorin/work/growth-analytics，主分支 main；口径脚本用 .venv 里的 python3.11 跑；产出报告放 reports/ 目录。',
      monospace: true,
      discardTitle: '放弃对本地环境的修改？',
      note: (dirty, saved) => ProjectDocText.envMeta(dirty, timeOf(saved)),
      save: (next) => repository.putMyProjectLocalEnv(projectId, next),
      failText: '没能保存本地环境，请检查网络后重试',
    });
  return (
    <Column embedded={embedded}>
      <SkeletonSwap loading={!value} skeleton={<Skeleton />}>
        <ProjectDocFrame
          id={`project-doc-localEnv-${projectId}`}
          text={text}
          editLabel="编辑本地环境"
          onEdit={onEdit}
          saved={savedAt === undefined ? undefined : ProjectDocText.savedAt(savedAt)}
          saves={saves}
          emptyTitle="还没有本地环境"
          emptyText="点「编辑」写下这台机器上的仓库路径、运行方式等本地事实。留空时，你名下数字同事在本项目的会话不附加本地环境段。"
        />
        <p className={styles.hint} data-testid="doc-env-hint">
          <KelvoLineIcon kind="lock" size={14} />
          <span>
            <b>仅自己可见</b>
            ，每位成员各自一份。会注入给你名下数字同事在本项目的会话（绑定群、私聊、任务派发）——写清这台机器上的仓库路径、运行方式等本地事实。
          </span>
        </p>
      </SkeletonSwap>
    </Column>
  );
}

function ReadFailure({
  title,
  text,
  onRetry,
  'data-testid': testId,
}: {
  title: string;
  text: string;
  onRetry: () => Promise<void>;
  'data-testid': string;
}) {
  return (
    <div data-testid={testId}>
      <ContactsStateZone
        failed
        icon={<KelvoLineIcon kind="alert" size={26} />}
        title={title}
        text={text}
        top={64}
        onRetry={onRetry}
      />
    </div>
  );
}

function Column({ embedded, children }: { embedded: boolean; children: ReactNode }) {
  // `|| undefined` leaves the attribute out when not embedded. React would write a plain false as
  // "false", which a selector for the mere attribute also matches.
  return (
    <div className={styles.column} data-embedded={embedded || undefined} data-testid="doc-col">
      {children}
    </div>
  );
}

function Skeleton() {
  // The widths double as React keys, so they must stay distinct.
  return (
    <div
      className={styles.skeleton}
      role="status"
      aria-label="正在读取本地环境…"
      data-testid="doc-env-loading"
    >
      {[86, 64, 92, 48].map((width) => (
        <div key={width} style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}

/** Opens the editor, and counts what was saved there. */
function useEditing() {
  const editText = useTextEditor();
  const [saves, setSaves] = useState(0);
  const edit = async (text: ProjectTextEdit) => {
    // The editor also answers false when it is left without saving or is already opening, and then
    // nothing fades in. The updater form matters because `edit` may end many renders after it was
    // called.
    if (await editText(text)) setSaves((before) => before + 1);
  };
  return { saves, edit: (text: ProjectTextEdit) => void edit(text) };
}

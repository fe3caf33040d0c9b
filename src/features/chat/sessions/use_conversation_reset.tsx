import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { feedbackText } from '../../../data/link/session_governor';
import { useTapPlace } from '../../../motion/use_tap_place';
import { useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { ChatPageSeam } from '../chat_page_seam';
import type { ChatViewController } from '../model/chat_view_controller';
import { useAgentChoice } from './agent_choice';

/**
 * Has an agent begin the conversation anew, after the member has said which and agreed. `anchor` is the control that
 * asked for it, in the window: on tablets the choice opens beside it.
 */
export function useConversationReset(
  page: ChatPageSeam & { readonly chat: ChatViewController },
): (anchor?: DOMRect) => Promise<void> {
  const { chat, channelId } = page;
  const members = useProvider(DataProviders.channelMemberDirectory);
  const governor = useProvider(DataProviders.sessionGovernor);
  const overlays = useOverlays();
  const choose = useAgentChoice();
  const isShown = useIsShown();
  const noteTap = useTapPlace();

  const targetIds = async () => {
    if (chat.isDm) return chat.resetTargetIds();
    const agents = await members.ensureAgents(channelId).catch(() => undefined);
    const ids = agents && new Set(agents.map(({ id }) => id));
    return chat.resetTargetIds(ids && ((id) => ids.has(id)));
  };

  return async (anchor) => {
    const isInSight = noteTap();
    const ids = await targetIds();
    if (!isInSight()) return;
    const agentId =
      ids.length > 1
        ? await choose('重建与谁的会话？', chat.resetTargetVms(ids), { anchor, glassKind: 'thick' })
        : ids[0];
    if (agentId === undefined || !isShown()) return;
    const name = chat.displayNameOf(agentId);
    const confirmed = await overlays.confirmDanger({
      title: `重建与「${name}」的会话？`,
      message: (
        <Loss
          name={name}
          place={chat.isDm ? '本会话' : '本群'}
          projectName={chat.sessionProjectName}
        />
      ),
      confirmLabel: '重建',
    });
    if (!confirmed || !isShown()) return;
    const outcome = await governor.reset(agentId, channelId);
    if (isShown()) page.hint(feedbackText('reset', outcome), { ok: outcome.kind === 'done' });
  };
}

/** What the agent will have forgotten, and what stays. */
function Loss({ name, place, projectName }: { name: string; place: string; projectName?: string }) {
  return (
    <>
      将丢弃{name}在{place}的历史轮次与工作记忆，
      {projectName && (
        <>
          仅影响「<b>{projectName}</b>」会话，
        </>
      )}
      其他会话不受影响。聊天记录与长期记忆会保留。
    </>
  );
}

/*
 * Shows the one step that the member can take towards an agent: write to it, ask for its
 * friendship, or wait for an answer. The controller's friendAction decides which tile is drawn,
 * with a caption folding in below where approval is involved. Tapping the chat tile finds the
 * direct channel and then opens it, and tapping the add tile hands the request to the controller
 * and tells its outcome. The lookup of the direct channel is exported as a hook of its own, which
 * reports its failures itself.
 */
import { useRef, useState } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { TextSwap } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import { PopScale } from '../../../motion/pop_scale';
import { useTapPlace } from '../../../motion/use_tap_place';
import type { AgentArchiveView } from '../../../protocol/agent_archive';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoListIcon } from '../../../widgets/icons/list_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import { ActionTile } from '../../profile/action_tile';
import { useOpenChat } from '../../side_pane/use_open_chat';
import type { AgentArchiveController, ArchiveFriendAction } from './agent_archive_controller';
import styles from './archive_friend_tile.module.css';
import { failure } from './archive_outcome';
import { useOutcomeToast } from './use_outcome_toast';

/**
 * An action without an entry shows no caption. "add" and "adding" share their words, so the line
 * stays still while the request is sent.
 */
const captions: Partial<Record<ArchiveFriendAction, string>> = {
  add: '申请将由其所属人审批',
  adding: '申请将由其所属人审批',
  sent: '等待其所属人审批',
};

/** Leads to the chat with the agent, or to the friendship that this takes. */
export function ArchiveFriendTile({
  controller,
  agent,
}: {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
}) {
  const action = useValue(controller.friendAction);
  const caption = captions[action];
  /** It folds away with its words. */
  const [lastCaption, setLastCaption] = useState('');
  // Set while rendering, which React allows for a component's own state as long as a condition
  // ends it; without the comparison it would render forever. When the caption becomes undefined,
  // the last words stay and fold away instead of vanishing at once.
  if (caption !== undefined && caption !== lastCaption) setLastCaption(caption);
  // "adding" takes the key of "add", so the tile stays mounted while the request runs. With a key
  // of its own it would fade in anew, and the state behind its spinner would start over.
  return (
    <div className={styles.place}>
      <ArriveFade key={action === 'adding' ? 'add' : action}>
        {action === 'checking' && (
          <div className={styles.checking} role="status" aria-label="正在确认好友关系" />
        )}
        {action === 'message' && <ChatTile agent={agent} />}
        {(action === 'add' || action === 'adding') && (
          <AddTile controller={controller} adding={action === 'adding'} />
        )}
        {action === 'sent' && (
          <ActionTile
            icon={
              <PopScale>
                <KelvoLineIcon kind="check" size={22} />
              </PopScale>
            }
            label="已发送申请"
            done
          />
        )}
      </ArriveFade>
      <FoldReveal open={caption !== undefined}>
        <TextSwap text={lastCaption} className={styles.caption} />
      </FoldReveal>
    </div>
  );
}

function ChatTile({ agent: { id, name } }: { agent: AgentArchiveView }) {
  const openDm = useOpenDm(id);
  const channels = useProvider(DataProviders.channelRepository);
  const openChat = useOpenChat();
  // A ref and not state: it must hold at once, before any render, so that a second tap during the
  // lookup does nothing.
  const opening = useRef(false);
  const open = async () => {
    if (opening.current) return;
    opening.current = true;
    const channelId = await openDm();
    // Reached after a failed lookup as well, since openDm() then gives undefined instead of
    // throwing. Without this the tile would stay dead after one failure.
    opening.current = false;
    if (channelId === undefined) return;
    channels.clearMentioned(channelId);
    openChat({ channelId, title: name });
  };
  return (
    <ActionTile
      icon={<KelvoLineIcon kind="chat" size={22} />}
      label="发消息"
      testId="agent-archive-chat"
      onClick={() => void open()}
    />
  );
}

/** Finds the direct chat with the agent; undefined when there is none to open, which the member has been told. */
export function useOpenDm(agentId: string): () => Promise<string | undefined> {
  const contacts = useProvider(DataProviders.contactsRepository);
  const tell = useOutcomeToast();
  const noteTap = useTapPlace();
  return async () => {
    // Taken before the wait, as it notes where the tap was made. If that place is no longer in
    // sight when the channel is found, undefined is returned and nothing is told, so a late answer
    // does not open a chat over what the member has moved on to.
    const isInSight = noteTap();
    try {
      const channelId = await contacts.openDm(agentId);
      return isInSight() ? channelId : undefined;
    } catch (error) {
      tell(failure(error, '发起私聊失败，请稍后重试'));
      return undefined;
    }
  };
}

function AddTile({ controller, adding }: { controller: AgentArchiveController; adding: boolean }) {
  const tell = useOutcomeToast();
  // Two signals with different timing: `adding` blocks further taps straight away, while the
  // spinner and the changed label wait for `slow`, so that a quick request does not make them
  // flicker.
  const slow = useBusyGrace(adding);
  const add = async () => tell(await controller.addFriend());
  return (
    <ActionTile
      icon={slow ? <KelvoSpinLoader size={20} /> : <KelvoListIcon kind="userPlus" size={22} />}
      label={slow ? '申请中…' : '加为好友'}
      testId="agent-archive-add"
      onClick={adding ? undefined : () => void add()}
    />
  );
}

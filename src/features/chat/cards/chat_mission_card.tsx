/*
 * Draws a mission as a chat card and makes it tappable when it knows where to lead. The raw
 * payload goes through useMissionChanges, which parses it and remembers what the last newer
 * version changed; the parsed card and those changes are then handed down to the pill, the
 * progress bar and the task rows. A card that carries fewer tasks than its mission has asks a
 * shared store for the numbers, and MissionProgress reads them from that same store.
 */
import { useEffect } from 'react';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { Pressable } from '../../../motion/pressable';
import type { MissionCardPayload } from '../../../protocol/card_payloads';
import * as ChatCardChrome from '../../../widgets/cards/chat_card_chrome';
import { StatusPill } from '../../../widgets/cards/chat_card_status';
import * as ProjectSwarmMarks from '../../../widgets/cards/project_swarm_marks';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOpenProject } from '../../project/project_opener';
import * as ChatMessageTime from '../model/chat_message_time';
import type { ChatMessageViewProps } from '../rows/message_views';
import styles from './chat_mission_card.module.css';
import { MissionProgress } from './chat_mission_progress';
import { MissionTasks, PopOnChange } from './chat_mission_tasks';
import { useMissionChanges } from './use_mission_changes';

/** Pictures by member id, where the conversation knows them. */
type CardAvatars = ReadonlyMap<string, string>;

/** The live state of a mission and of its tasks; a tap leads to the mission. */
export function ChatMissionCard({ vm }: ChatMessageViewProps) {
  const openProject = useOpenProject();
  // Everything below works with the parsed card from here and not with the raw payload, so that
  // the card and its changes belong together.
  const { card, changes, noted, onNoteGone } = useMissionChanges(vm.message.cardPayload);
  // Without a total the default of 0 makes `isPart` false, since no length is below 0: such a card
  // counts its own tasks. With 1 task and a total of 20 it is true.
  const { missionId, projectId, name, tasks, taskTotal = 0, version, ts } = card;
  const counts = useProvider(DataProviders.missionCardCounts);
  const isPart = tasks.length < taskTotal;
  // The version is among the dependencies, so a partial card asks again whenever a newer version
  // arrives. MissionProgress only reads the store; without this request its bar could stay empty.
  useEffect(() => {
    if (isPart) counts.want(missionId, version);
  }, [counts, isPart, missionId, version]);

  const face = (
    <ChatCardChrome.Shell>
      <ChatCardChrome.Head icon="flag" tone="plain" trailing={ChatMessageTime.timeOfDay(ts)}>
        Mission
      </ChatCardChrome.Head>
      <div className={styles.top}>
        <div className={styles.name}>
          <ChatCardChrome.Title text={name} />
        </div>
        <ProjectSwarmMarks.Swarm on={card.swarm} className={styles.swarm} />
        <PopOnChange changed={changes.status} version={changes.version} className={styles.pill}>
          <StatusPill status={pillStatusOf(card)} />
        </PopOnChange>
      </div>
      <People card={card} avatars={vm.cardAvatars} />
      <MissionProgress card={card} />
      <MissionTasks
        card={card}
        avatars={vm.cardAvatars}
        changes={changes}
        noted={noted}
        onNoteGone={onNoteGone}
      />
    </ChatCardChrome.Shell>
  );
  // Both ids are needed to open the mission; without them the same face is shown with nothing to
  // tap. The hooks stand above this return, so their order is the same either way.
  if (!projectId || !missionId) return face;
  return (
    <Pressable
      kind="object"
      className={styles.card}
      aria-label={`Mission「${name}」，查看 Mission 详情`}
      onClick={() => openProject({ projectId, missionId })}
    >
      {face}
    </Pressable>
  );
}

/**
 * Translates the status of a mission into one that StatusPill takes for tasks: 'completed' becomes
 * 'done', and a status not named here counts as in progress.
 */
function pillStatusOf({ status }: MissionCardPayload): string {
  if (status === 'completed') return 'done';
  return status === 'cancelled' ? 'cancelled' : 'in_progress';
}

/** Who wanted the mission, and which agent leads it. */
function People({ card, avatars }: { card: MissionCardPayload; avatars: CardAvatars }) {
  // The initiator appears only with both a type and an id, and the id stands in for a missing
  // name. The picture the conversation knows wins over the one in the card; `||` lets an empty
  // address fall through as well.
  const { initiatorType, initiatorId, initiatorName, initiatorAvatar } = card;
  // The coordinator has no such condition and is shown on every card.
  const { coordinatorAgentId, coordinatorName, coordinatorAvatar } = card;
  return (
    <div className={styles.people}>
      {initiatorType && initiatorId && (
        <div className={styles.person}>
          <span>发起</span>
          <ChatCardChrome.Avatar
            id={initiatorId}
            name={initiatorName}
            size={20}
            explicitType={initiatorType}
            avatarUrl={avatars.get(initiatorId) || initiatorAvatar}
          />
          <b>{initiatorName ?? initiatorId}</b>
          <i>
            <KelvoLineIcon kind="arrowRight" size={14} />
          </i>
        </div>
      )}
      <div className={styles.person}>
        <span>协调</span>
        <ChatCardChrome.Avatar
          id={coordinatorAgentId}
          name={coordinatorName}
          size={20}
          explicitType="agent"
          avatarUrl={avatars.get(coordinatorAgentId) || coordinatorAvatar}
        />
        <b>{coordinatorName}</b>
      </div>
    </div>
  );
}

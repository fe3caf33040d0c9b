/*
 * Lists the member's devices and keeps the list fresh while it is open. Rows are drawn at once
 * from the guides already known, while a refresh runs beside them on the same store, whose changes
 * the sheet listens to. Presence only says when to read again; the online mark of a row comes from
 * the guide itself.
 */
import { useEffect } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { MyAgents } from '../../../data/people/my_agents';
import * as MyAgentsLoader from '../../../data/people/my_agents_loader';
import {
  ChatDeviceTile,
  ChatSwitchGroup,
  ChatSwitchHead,
  ChatSwitchRow,
} from './chat_switch_views';
import { deviceRow } from './session_rows';
import styles from './switch_sheet.module.css';

/** The member's devices, each by the agent that stands for it. */
export function ChatDeviceSheetBody({
  channelId,
  popover,
  onPick,
}: {
  channelId: string;
  popover: boolean;
  onPick: (agentId: string) => void;
}) {
  const myAgents = useProvider(DataProviders.myAgents);
  const guides = useRead(myAgents.changes, () => myAgents.guides);
  useFreshGuides(myAgents);
  return (
    <div className={styles.sheet}>
      <ChatSwitchHead title="设备" popover={popover} />
      <div className={styles.scroll}>
        <ChatSwitchGroup popover={popover}>
          {guides.map((guide) => {
            const { agentId, title, subtitle, online, current } = deviceRow(guide, channelId);
            return (
              <ChatSwitchRow
                key={agentId}
                leading={<ChatDeviceTile online={online} />}
                title={title}
                subtitle={subtitle}
                selected={current}
                muted={!online}
                onClick={() => onPick(agentId)}
              />
            );
          })}
        </ChatSwitchGroup>
      </div>
    </div>
  );
}

/** Reads the guides when the sheet opens, and again whenever one of them comes or goes. */
function useFreshGuides(myAgents: MyAgents): void {
  const client = useProvider(DataProviders.restClient);
  const presence = useProvider(DataProviders.presenceRepository);
  useEffect(() => {
    // Lets a read that ends after the sheet has closed count as stale.
    let isShown = true;
    let refreshing = false;
    const refresh = () => {
      if (refreshing) return;
      refreshing = true;
      MyAgentsLoader.refresh({ client, myAgents, isStale: () => !isShown })
        // The sheet keeps the rows that it has.
        .catch(() => {})
        .finally(() => {
          refreshing = false;
        });
    };
    // Boils presence down to a string that can be compared, such as g1:true|g2:false. States other
    // than offline and disabled all count as true, so a change between two of them starts no read.
    // An agent without a status counts as offline.
    const whoIsThere = () =>
      myAgents.guides
        .map(({ id }) => {
          const state = presence.agentStatusOf(id)?.state ?? 'offline';
          return `${id}:${state !== 'offline' && state !== 'disabled'}`;
        })
        .join('|');
    // Taken before the first read. If that read adds a guide, the next presence change finds a
    // different string, even when nobody came or went.
    let known = whoIsThere();
    refresh();
    const stop = presence.changes.listen(() => {
      const now = whoIsThere();
      if (now === known) return;
      known = now;
      refresh();
    });
    return () => {
      isShown = false;
      stop();
    };
  }, [client, myAgents, presence]);
}

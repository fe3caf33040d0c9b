/*
 * Renders the memory page of one agent: a scaffold whose segmented control switches between the
 * memories and the diary entries. A single controller serves both tabs, the first directly and the
 * second through its diary list. A tab that is not chosen is hidden, not unmounted, so its local
 * state outlives a switch. Both share one scrolling element, so the scroll offset of each has to
 * be kept and put back here.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { agentMemoryRepository } from '../../../data/agents/agent_providers';
import * as DataProviders from '../../../data/data_providers';
import { useNewsOf } from '../../../data/people/use_news_of';
import { scrollerOf } from '../../../motion/scroll_follow';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { AgentPageHead } from '../agent_page_head';
import { AgentSegment } from '../agent_segment';
import { AgentMemoryController } from './agent_memory_controller';
import styles from './agent_memory_page.module.css';
import { DiaryTab } from './diary_tab';
import type { AgentMemoryTab } from './memory_failure';
import { MemoryTab } from './memory_tab';

const segments = [
  { value: 'memory', label: '记忆' },
  { value: 'diary', label: '治理记录' },
] as const;

/** What an agent remembers, and what it notes when it tidies that up. */
export function AgentMemoryPage({ agentId }: { agentId: string }) {
  const controller = useMemory(agentId);
  const [tab, setTab] = useState<AgentMemoryTab>('memory');
  const content = useTabPlaces(tab);
  const [diarySeen, setDiarySeen] = useState(false);
  // Setting state while rendering makes React render again at once, and the check for diarySeen
  // ends that after one round. The flag never goes back, so the diary mounts, and thereby loads,
  // at the first visit and stays mounted from then on.
  if (tab === 'diary' && !diarySeen) setDiarySeen(true);
  return (
    <ContactsNavScaffold
      title="记忆"
      grouped
      middle={
        <div className={styles.tabs}>
          <AgentSegment segments={segments} chosen={tab} onPick={setTab} />
        </div>
      }
    >
      <div ref={content} className={styles.content}>
        <AgentPageHead agentId={agentId} line={tab === 'memory' ? '记忆' : '治理记录'} />
        <div hidden={tab !== 'memory'}>
          <MemoryTab controller={controller} />
        </div>
        {diarySeen && (
          <div hidden={tab !== 'diary'}>
            <DiaryTab diary={controller.diary} />
          </div>
        )}
        <p className={styles.note}>仅所属人可见；记忆是 Agent 在工作中自动沉淀的，删除不可撤销。</p>
      </div>
    </ContactsNavScaffold>
  );
}

function useMemory(agentId: string): AgentMemoryController {
  const client = useProvider(DataProviders.restClient);
  const memory = useProvider(agentMemoryRepository);
  const auth = useProvider(DataProviders.authStore);
  const controller = useOwned(() => {
    const { memberId = '', name, avatar } = auth.value;
    // An empty or missing name falls back to the member id, which is itself '' when the store has
    // none.
    const viewer = { id: memberId, name: name || memberId, avatar, isAgent: false };
    return new AgentMemoryController({ agentId, viewer, memory, client });
  });
  // What start() returns becomes the cleanup of the effect, so it has to be a function that undoes
  // it, or undefined.
  useEffect(() => controller.start(), [controller]);
  useNewsOf(undefined, () => controller.onReconnected());
  return controller;
}

/** Each tab comes back where it was left, though both scroll with the page. */
function useTabPlaces(tab: AgentMemoryTab) {
  const content = useRef<HTMLDivElement>(null);
  // A ref, since scrolling must not render the page.
  const places = useRef(new Map<AgentMemoryTab, number>());
  // A layout effect runs once the other tab is unhidden but before the browser paints, so the page
  // doesn't flash at the wrong offset.
  useLayoutEffect(() => {
    const scroller = content.current && scrollerOf(content.current);
    if (!scroller) return;
    // If the memories were left at 640, a first visit to the diary starts at 0, and going back
    // sets 640 again.
    scroller.scrollTop = places.current.get(tab) ?? 0;
    const remember = () => places.current.set(tab, scroller.scrollTop);
    scroller.addEventListener('scroll', remember, { passive: true });
    // The listener has its tab captured. Removed in the same commit that swaps the tabs, it can't
    // note the new tab's offsets under the old one.
    return () => scroller.removeEventListener('scroll', remember);
  }, [tab]);
  return content;
}

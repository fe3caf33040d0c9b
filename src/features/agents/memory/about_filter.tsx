import { useRef } from 'react';
import { useRead, useValue } from '../../../core/use_value';
import { ArriveFade } from '../../../motion/arrive_fade';
import { FoldReveal } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import { PersonAvatar } from '../../../widgets/chat_row/person_avatar';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { useOptionSheet } from '../archive/settings/option_sheet';
import styles from './about_filter.module.css';
import {
  type AboutCandidate,
  type AgentMemoryController,
  labelOf,
  type MemoriesAbout,
} from './agent_memory_controller';

const everything = '全部记忆';
/** As many as this stand side by side; more are a list to choose from. */
const mostChips = 8;

interface FilterProps {
  candidates: readonly AboutCandidate[];
  about: string;
  onPick: (about: string) => void;
}

/** Whom the memories are about. It goes where there is nothing to choose from. */
export function AboutFilter({ controller }: { controller: AgentMemoryController }) {
  const shown = useValue(controller.shown);
  const about = useValue(controller.about);
  const candidates = useValue(controller.candidates);
  const isOpen = useRead(shown.pages, () => canFilter(shown));
  const pick = (next: string) => void controller.setAbout(next);
  const Choice = candidates && candidates.length > mostChips ? OneChip : Chips;
  return (
    <FoldReveal open={isOpen}>
      <div className={styles.filter}>
        {candidates && (
          <ArriveFade>
            <Choice candidates={candidates} about={about} onPick={pick} />
          </ArriveFade>
        )}
      </div>
    </FoldReveal>
  );
}

function canFilter({ about, pages }: MemoriesAbout): boolean {
  if (pages.items.length > 0) return true;
  return pages.failure === undefined && (pages.hasMore || about !== '');
}

function Chips({ candidates, about, onPick }: FilterProps) {
  return (
    <div className={styles.chips}>
      <Pressable
        kind="chrome"
        className={styles.chip}
        aria-pressed={about === ''}
        onClick={() => onPick('')}
      >
        {everything}
      </Pressable>
      {candidates.map((candidate) => (
        <Pressable
          key={candidate.id}
          kind="chrome"
          className={styles.chip}
          aria-pressed={candidate.id === about}
          onClick={({ currentTarget }) => {
            currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
            onPick(candidate.id);
          }}
        >
          <PersonAvatar person={candidate} size={20} />
          {labelOf(candidate)}
        </Pressable>
      ))}
    </div>
  );
}

function OneChip({ candidates, about, onPick }: FilterProps) {
  const chip = useRef<HTMLButtonElement>(null);
  const { pad } = useOverlayFrame();
  const ask = useOptionSheet();
  const chosen = candidates.find(({ id }) => id === about);
  const name = chosen ? labelOf(chosen) : everything;
  const choose = async () => {
    const people = candidates.map((candidate) => ({
      id: candidate.id,
      value: candidate.id,
      title: labelOf(candidate),
      icon: <PersonAvatar person={candidate} size={28} />,
      selected: candidate.id === about,
    }));
    const next = await ask(
      {
        title: '关于谁',
        items: [{ value: '', title: everything, selected: about === '' }, ...people],
      },
      pad ? chip.current?.getBoundingClientRect() : undefined,
    );
    if (next !== undefined) onPick(next);
  };
  return (
    <div className={styles.chips}>
      <Pressable
        ref={chip}
        kind="chrome"
        className={styles.chip}
        aria-label={`关于谁：${name}`}
        onClick={() => void choose()}
      >
        <span className={styles.question}>关于谁</span>
        <span className={styles.name}>{name}</span>
        <KelvoLineIcon kind="down" size={16} />
      </Pressable>
    </div>
  );
}

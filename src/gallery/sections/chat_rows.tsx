/*
 * Shows chat rows and avatars in their various states from made-up data. `row` fills in a complete
 * view model and `cells` builds group mosaics; both run while the module loads to produce the
 * shared `rows` list. `Demo` copies that list with a live unread count in the first entry and
 * renders the same rows once per density, each pane at the width that density asks for. `Avatars`
 * then draws the avatars alone, outside any row.
 */
import { useState } from 'react';
import { KelvoChatAvatar } from '../../widgets/chat_row/chat_avatar';
import {
  type ChatListDensity,
  chatListDensities,
  densityMeasures,
} from '../../widgets/chat_row/chat_list_density';
import { KelvoChatRow } from '../../widgets/chat_row/chat_row';
import type { ChatMosaicCell, ChatRowVm } from '../../widgets/chat_row/chat_row_vm';
import { ChatListDensityIcon } from '../../widgets/chat_row/density_icon';
import { Group } from '../group';
import styles from './chat_rows.module.css';

/**
 * Has to stand above `rows`: building that list calls `cells` during module load, and `cells`
 * reads this constant.
 */
const accents = ['red', 'amber', 'cobalt', 'teal'] as const;

/**
 * Cycles through four looks by `i % 4`: remainders 0 and 1 are human, 2 and 3 are agents. With a
 * count of 5 the last cell has i = 4, so it repeats the first one's kind, accent and glyph and
 * differs in `memberId`, '4' against '0'. A count of 0 gives an empty mosaic.
 */
function cells(count: number): ChatMosaicCell[] {
  return Array.from({ length: count }, (_, i) => ({
    memberId: `${i}`,
    kind: i % 4 > 1 ? 'agent' : 'human',
    accent: accents[i % 4] ?? 'red',
    glyph: '安林云风'.charAt(i % 4),
  }));
}

/**
 * Supplies a plain idle human chat, then spreads `fields` last so that a caller's values win over
 * the defaults. The title doubles as key and channel id, so two rows in one list must not share a
 * title. The glyph is its first character: '林晓' gives '林'.
 */
function row(title: string, fields: Partial<ChatRowVm> = {}): ChatRowVm {
  return {
    key: title,
    channelId: title,
    title,
    avatarKind: 'human',
    accent: 'red',
    glyph: title.charAt(0),
    mosaic: [],
    dot: 'idle',
    isAgent: false,
    muted: false,
    time: '09:41',
    preview: '明天上午十点见，记得带上新的设计稿',
    thinking: false,
    busyElsewhere: false,
    badge: 'none',
    badgeText: '',
    pinned: false,
    isSelected: false,
    divider: 'inset',
    pinEnd: false,
    openDecisions: 0,
    ...fields,
  };
}

/**
 * Spread these presets before a row's own fields, since the later key wins: 电脑助手 takes the agent
 * avatar from here and then sets `isAgent` back to false.
 */
const agent = { avatarKind: 'agent', isAgent: true } as const;
const group = { avatarKind: 'group', dot: 'none' } as const;
/**
 * Each entry combines several states, such as a selected row that is also pinned and has a badge
 * and an open decision. `Demo` treats index 0 specially, so whatever stands first gets its badge
 * from the unread buttons.
 */
const rows = [
  row('林晓', { pinned: true, divider: 'none', dot: 'on', badge: 'num', badgeText: '3' }),
  row('启屿小助', {
    ...agent,
    accent: 'teal',
    pinned: true,
    divider: 'pinFull',
    dot: 'busy',
    thinking: true,
    preview: '正在整理会议纪要',
  }),
  row('设计评审', {
    ...group,
    mosaic: cells(3),
    pinEnd: true,
    projectName: '春季发布会',
    badge: 'num',
    badgeText: '99+',
    openDecisions: 2,
    preview: '林晓：[图片]',
  }),
  row('已选中的会话', {
    ...group,
    mosaic: cells(5),
    isSelected: true,
    pinned: true,
    badge: 'num',
    badgeText: '12',
    openDecisions: 1,
    projectName: '官网',
  }),
  row('客服机器人', {
    ...agent,
    accent: 'cobalt',
    dot: 'busy',
    busyElsewhere: true,
    preview: '正在为其他会话工作',
  }),
  row('周末爬山群', { ...group, mosaic: cells(9), muted: true, badge: 'dot' }),
  row('新建的群', {
    ...group,
    mosaic: cells(4).map((cell) => ({ ...cell, kind: 'pending', glyph: '' })),
    previewPrefix: '[有人@我] [草稿]',
    preview: '我觉得可以先',
  }),
  row('一个名字特别特别长长到放不下的朋友', {
    accent: 'amber',
    time: '2024年12月31日',
    muted: true,
  }),
  row('电脑助手', {
    ...agent,
    isAgent: false,
    deviceText: '2 台设备',
    accent: 'teal',
    dot: 'disabled',
  }),
];

function Demo() {
  const [unread, setUnread] = useState(3);
  // Only the first row is copied; the others keep their identity from render to render, and the
  // shared fixtures are not changed. Pressing 4 gives badge 'num' with text '4', and 0 gives
  // 'none', which takes precedence over the leftover text '0'.
  const live = rows.map((vm, i) =>
    i === 0
      ? { ...vm, badge: unread ? ('num' as const) : ('none' as const), badgeText: `${unread}` }
      : vm,
  );
  return (
    <>
      <Group title="Densities">
        {chatListDensities.map((density) => (
          <ChatListDensityIcon key={density} density={density} size={20} />
        ))}
        {[0, 4, 5].map((count) => (
          <button key={count} type="button" onClick={() => setUnread(count)}>
            {count} unread
          </button>
        ))}
      </Group>
      <div className={styles.lists}>
        {chatListDensities.map((density: ChatListDensity) => (
          <div key={density} style={{ width: densityMeasures[density].paneWidth }}>
            {live.map((vm) => (
              <KelvoChatRow key={vm.key} vm={vm} density={density} onClick={() => {}} />
            ))}
          </div>
        ))}
        <div style={{ width: densityMeasures.full.paneWidth }}>
          <KelvoChatRow vm={row('Alpha alpha', { divider: 'none' })} query="ALP" />
          <KelvoChatRow vm={row('不能选的会话')} dimmed />
        </div>
      </div>
      <Avatars />
    </>
  );
}

/**
 * One entry longer than `accents`, because the agents read it shifted by one. People get 'none',
 * 'on', 'busy', 'idle'; agents get 'on', 'busy', 'idle', 'disabled'. A shorter list would leave
 * the last agent's dot undefined.
 */
const dots = ['none', 'on', 'busy', 'idle', 'disabled'] as const;

/**
 * The group part draws mosaics of 0 to 9 members at both sizes. The member count serves as key,
 * which works because each count occurs once per size.
 */
function Avatars() {
  return (
    <>
      <Group title="People and agents">
        {accents.map((accent, i) => (
          <KelvoChatAvatar
            key={accent}
            kind="human"
            accent={accent}
            glyph="安"
            dot={dots[i]}
            size={48}
          />
        ))}
        {accents.map((accent, i) => (
          <KelvoChatAvatar
            key={accent}
            kind="agent"
            accent={accent}
            glyph="启"
            dot={dots[i + 1]}
            size={48}
          />
        ))}
        <KelvoChatAvatar
          kind="human"
          accent="red"
          glyph="安"
          dot="on"
          size={48}
          image={<Picture />}
        />
        <KelvoChatAvatar
          kind="agent"
          accent="red"
          glyph="安"
          dot="busy"
          size={48}
          image={<Picture />}
        />
      </Group>
      {([48, 40] as const).map((size) => (
        <Group key={size} title={`Groups, ${size}`}>
          {Array.from({ length: 10 }, (_, n) => cells(n)).map((members) => (
            <KelvoChatAvatar
              key={members.length}
              kind="group"
              accent="red"
              glyph=""
              mosaic={members}
              size={size}
            />
          ))}
        </Group>
      ))}
    </>
  );
}

/** In place of a photograph. */
function Picture() {
  return <span className={styles.picture} />;
}

export default { title: 'Chat rows', Demo };

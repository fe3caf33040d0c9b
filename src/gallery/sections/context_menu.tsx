/*
 * Tries out the context menu on three list-like cards and on one bubble at the right edge. A press
 * hands `onOpen` a `lift`, which goes on to `showContextMenu` together with the shared `items`.
 * The promise it returns ends in `tell`, which prints the answer at the top, so all four menus
 * report to the same place.
 */
import { useState } from 'react';
import * as MotionTokens from '../../motion/motion_tokens';
import { KelvoContextMenuPress } from '../../widgets/overlays/context_menu/context_menu_press';
import type { KelvoContextMenuItem } from '../../widgets/overlays/context_menu/context_menu_view';
import { useOverlays } from '../../widgets/overlays/kelvo_overlays';
import type { GallerySection } from '../section';

/**
 * Each inner array is one group of the menu, which keeps the destructive entry apart from the
 * other two. The `value` strings are what comes back as the answer.
 */
const items: KelvoContextMenuItem<string>[][] = [
  [
    { value: 'mute', label: '免打扰', icon: 'bellOff' },
    { value: 'pin', label: '置顶', icon: 'pin' },
  ],
  [{ value: 'delete', label: '删除', icon: 'x', destructive: true }],
];

/**
 * The cards and the bubble differ in their options: cards grow from 0.92 on a spring, the bubble
 * from 0.6 on another curve and aligned right. Just the 季度报告 card has a header; for the others the
 * `&&` yields false.
 */
function Demo() {
  const overlays = useOverlays();
  const [answer, setAnswer] = useState('');
  // The template string turns undefined into the visible word 'undefined', so a menu that ends
  // without a value still leaves a trace on the page.
  const tell = (value: string | undefined) => setAnswer(`${value}`);
  return (
    <div style={{ display: 'grid', gap: 8, padding: 8 }}>
      <p>Answer: {answer}. Long press, or the second mouse button.</p>
      {['设计组', '小岛', '季度报告'].map((name) => (
        <KelvoContextMenuPress
          key={name}
          onOpen={(lift) =>
            void overlays
              .showContextMenu({
                lift,
                items,
                growth: { from: 0.92, curve: MotionTokens.spring },
                header: name === '季度报告' && <Header />,
                glassKind: 'thick',
                rowDivider: true,
              })
              .then(tell)
          }
        >
          <div style={{ padding: 20, background: 'var(--background-alt)', borderRadius: 16 }}>
            {name}
          </div>
        </KelvoContextMenuPress>
      ))}
      <div style={{ justifySelf: 'end', marginTop: 400 }}>
        <KelvoContextMenuPress
          onOpen={(lift) =>
            void overlays
              .showContextMenu({
                lift,
                items,
                growth: { from: 0.6, curve: MotionTokens.quint },
                side: { alignRight: true },
              })
              .then(tell)
          }
        >
          <div
            style={{
              padding: 12,
              background: 'var(--bubble-own)',
              borderRadius: 18,
            }}
          >
            我的消息
          </div>
        </KelvoContextMenuPress>
      </div>
    </div>
  );
}

function Header() {
  return (
    <div style={{ padding: 16, background: 'var(--card)', borderRadius: 22 }}>这里是会话的预览</div>
  );
}

export default { title: 'Context menu', Demo } satisfies GallerySection;

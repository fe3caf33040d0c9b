import type { ReactNode } from 'react';
import type { ValueListenable } from '../../../core/notifier';
import * as MotionTokens from '../../../motion/motion_tokens';
import type { PanelPlacement } from '../../../motion/pages/motion_route';
import * as MotionRoutes from '../../../motion/pages/motion_routes';
import { useRootStack } from '../../../motion/pages/page_context';
import type { PageStack } from '../../../motion/pages/page_stack';
import { Pressable } from '../../../motion/pressable';
import type { WindowMetrics } from '../../../platform/window_metrics';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon, type KelvoLineIconKind } from '../../../widgets/icons/line_icon';
import { MenuName } from '../../../widgets/overlays/menu_name';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { attachPlacement } from './chat_attach_placement';
import styles from './chat_attach_sheet.module.css';

export interface ChatAttachItem<T extends string = string> {
  /** What the menu answers when this one is chosen. */
  readonly id: T;
  /** 32 by 32. */
  readonly leading: ReactNode;
  readonly label: string;
  /** A second line. */
  readonly detail?: string;
}

const sources: readonly ChatAttachItem<'gallery' | 'camera'>[] = [
  {
    id: 'gallery',
    label: '相册',
    leading: <IconTile icon="image" color="var(--category-indigo)" />,
  },
  { id: 'camera', label: '拍照', leading: <IconTile icon="camera" color="var(--grey)" /> },
];

/** Small menus that grow out of the control that opened them; undefined when the member chose nothing. */
export class ChatAttachSheet {
  readonly #stack: PageStack;
  readonly #metrics: ValueListenable<WindowMetrics>;

  constructor(stack: PageStack, metrics: ValueListenable<WindowMetrics>) {
    this.#stack = stack;
    this.#metrics = metrics;
  }

  /** Where a picture for the next message comes from. Stands over `button`. */
  show(button: Element): Promise<'gallery' | 'camera' | undefined> {
    const placement = attachPlacement(() => button.getBoundingClientRect(), this.#metrics);
    return this.#present(sources, placement, '附件菜单', 6);
  }

  /** Stands under `anchor`, a rectangle of the window. */
  showBelow<T extends string>(
    anchor: DOMRectReadOnly,
    items: readonly ChatAttachItem<T>[],
  ): Promise<T | undefined> {
    const placement = attachPlacement(() => anchor, this.#metrics, { below: true });
    return this.#present(items, placement, '切换菜单', -6);
  }

  /** `rise` is how far the panel comes up, or down, to its place. */
  #present<T extends string>(
    items: readonly ChatAttachItem<T>[],
    placement: PanelPlacement,
    name: string,
    rise: number,
  ): Promise<T | undefined> {
    const route = MotionRoutes.menu<T>(
      (page) => <Panel name={name} items={items} onPick={(id) => page.pop(id)} />,
      { barrierLabel: `关闭${name}`, placement },
    );
    return this.#stack.push({
      ...route,
      motion: {
        ...route.motion,
        exit: MotionTokens.quick,
        transform: (v) => `translateY(${rise * (1 - v)}px) scale(${0.96 + 0.04 * v})`,
      },
    });
  }
}

export function useAttachSheet(): ChatAttachSheet {
  return new ChatAttachSheet(useRootStack(), useOverlayHost().metrics);
}

function Panel<T extends string>({
  name,
  items,
  onPick,
}: {
  name: string;
  items: readonly ChatAttachItem<T>[];
  onPick: (id: T) => void;
}) {
  return (
    <KelvoGlassSurface glassKind="regular" radius={24} className={styles.panel}>
      <MenuName>{name}</MenuName>
      {items.map(({ id, leading, label, detail }) => (
        <Pressable key={id} kind="chrome" className={styles.row} onClick={() => onPick(id)}>
          {leading}
          <span className={styles.words}>
            <span className={styles.label}>{label}</span>
            {detail && <span className={styles.detail}>{detail}</span>}
          </span>
        </Pressable>
      ))}
    </KelvoGlassSurface>
  );
}

function IconTile({ icon, color }: { icon: KelvoLineIconKind; color: string }) {
  return (
    <span className={styles.tile} style={{ background: color }}>
      <KelvoLineIcon kind={icon} size={18} />
    </span>
  );
}

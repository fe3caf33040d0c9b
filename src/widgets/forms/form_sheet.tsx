import { type ReactNode, type RefObject, useRef } from 'react';
import { PreserveSwitcher, TextSwap } from '../../motion/content_swap';
import { usePage, usePopGuard } from '../../motion/pages/page_context';
import { KelvoGlassButton, KelvoGlassTextButton } from '../glass/glass_button';
import { KelvoLineIcon } from '../icons/line_icon';
import { useLateFocus } from '../keyboard/use_late_focus';
import { useOverlayFrame } from '../overlays/overlay_frame';
import { SheetDrag } from '../overlays/sheet_drag';
import styles from './form_sheet.module.css';
import { useGiveUpGuard } from './use_give_up_guard';
import { useOpenedFocus } from './use_opened_focus';

/** Milliseconds until the sheet stands, in full motion and in reduced. */
const sheetWay = [410, 160] as const;

type Part = 'sheet' | 'heading' | 'close' | 'back' | 'submit' | 'fields';

/**
 * A sheet with a form, and over it the list that one of its values is chosen from, which slides in from the side. The
 * way back leads from there to the form first; while the form is on its way to the server, nothing leads out.
 */
export function FormSheet({
  title,
  submitLabel,
  busy,
  atStake = false,
  tall = false,
  padRoom = { above: 40, below: 120 },
  firstField,
  choice,
  choiceTitle,
  testIds,
  onSubmit,
  onGiveUp,
  onLeaveChoice,
  children,
}: {
  title: string;
  submitLabel: string;
  busy: boolean;
  /** What the member has changed would be lost with it. */
  atStake?: boolean;
  /** As high as the screen, whatever the form needs. */
  tall?: boolean;
  /** What stays free on a tablet. */
  padRoom?: { readonly above: number; readonly below: number };
  /** Takes the focus once the sheet stands. */
  firstField?: RefObject<HTMLElement | null>;
  choice: ReactNode;
  /** Set while the choice is open. */
  choiceTitle: string | undefined;
  testIds: Partial<Record<Part, string>>;
  onSubmit: () => void;
  onGiveUp?: () => void;
  onLeaveChoice: () => void;
  children: ReactNode;
}) {
  const page = usePage();
  const chooses = choiceTitle !== undefined;
  useGiveUpGuard({ busy, atStake, onGiveUp });
  usePopGuard(!chooses, onLeaveChoice);
  useLateFocus(firstField, sheetWay);
  const list = useRef<HTMLDivElement>(null);
  useOpenedFocus(list, chooses);
  const { pad, keyboard, top, sheetBottom } = useOverlayFrame();
  return (
    <SheetDrag
      bottom={pad ? keyboard + padRoom.below : sheetBottom}
      side={pad ? 0 : 8}
      top={pad ? padRoom.above : top + 10}
      maxWidth={pad ? 540 : undefined}
      closingDistance={64}
    >
      <div className={styles.sheet} data-tall={tall || undefined} data-testid={testIds.sheet}>
        <div className={styles.grabber} />
        <header className={styles.header}>
          <PreserveSwitcher swapKey={chooses}>
            {chooses ? (
              <KelvoGlassButton
                flat
                label="返回"
                icon={<KelvoLineIcon kind="back" size={22} />}
                data-testid={testIds.back}
                onClick={onLeaveChoice}
              />
            ) : (
              <KelvoGlassButton
                flat
                label="关闭"
                icon={<KelvoLineIcon kind="x" size={20} />}
                enabled={!busy}
                data-testid={testIds.close}
                onClick={() => page?.maybePop()}
              />
            )}
          </PreserveSwitcher>
          <h1 className={styles.title} data-testid={testIds.heading}>
            <TextSwap text={choiceTitle ?? title} />
          </h1>
          <div className={styles.submit} data-away={chooses || undefined} inert={chooses}>
            <KelvoGlassTextButton
              primary
              label={submitLabel}
              busy={busy}
              data-testid={testIds.submit}
              onClick={onSubmit}
            />
          </div>
        </header>
        <div className={styles.pages} data-chooses={chooses || undefined} inert={busy}>
          <div className={styles.fields} inert={chooses} data-testid={testIds.fields}>
            {children}
          </div>
          <div ref={list} className={styles.choice} inert={!chooses} tabIndex={-1}>
            {choice}
          </div>
        </div>
      </div>
    </SheetDrag>
  );
}

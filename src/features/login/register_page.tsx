/*
 * Lays out the sign-up page as a scrolling column with the form, a fade along its top edge and a
 * glass back button in a bar of its own. The sending state is made here and handed to the form as
 * `attempt`, so the form's progress also decides whether the page can be left. Measurements of the
 * overlay frame reach the stylesheet as custom properties.
 */
import { type ComponentProps, type CSSProperties, useRef } from 'react';
import { usePage, usePopGuard } from '../../motion/pages/page_context';
import { ScrollEdgeFade } from '../../motion/scroll_edge_fade';
import { DuoSafeArea } from '../../widgets/duo/duo_safe_area';
import { KelvoGlassButton } from '../../widgets/glass/glass_button';
import { useReduceTransparency } from '../../widgets/glass/kelvo_glass';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { RegisterForm } from './register_form';
import styles from './register_page.module.css';
import { useSending } from './use_sending';

/** Creates an account; opened over the login page. It can't be left while the account is being made. */
export function RegisterPage(entry: Omit<ComponentProps<typeof RegisterForm>, 'attempt'>) {
  const page = usePage();
  const sending = useSending();
  // The guard gets false from `start()` until `failed()`. `succeeded()` leaves `sending` as it is,
  // so the page stays held after a success too.
  usePopGuard(!sending.sending);
  const scroller = useRef<HTMLDivElement>(null);
  const { top, bottom, keyboard } = useOverlayFrame();
  const solid = useReduceTransparency();

  // The bar keeps at least 8 px above it: a `top` of 0 gives 8 and a fade band of 52, a `top` of
  // 47 gives 47 and a band of 91.
  const barTop = Math.max(top, 8);
  const place = {
    '--bar-top': `${barTop}px`,
    '--bottom': `${bottom}px`,
    '--keyboard': `${keyboard}px`,
  } as CSSProperties;
  return (
    <DuoSafeArea className={styles.page}>
      <div className={styles.frame} style={place}>
        <ScrollEdgeFade
          scroller={scroller}
          bandHeight={barTop + 44}
          fadeHeight={16}
          reduceTransparency={solid}
          className={styles.frame}
        >
          <div ref={scroller} className={styles.scroller} onPointerCancel={putKeyboardAway}>
            <div className={styles.column}>
              <h1 className={styles.title}>注册新账号</h1>
              <RegisterForm {...entry} attempt={sending} />
            </div>
          </div>
        </ScrollEdgeFade>
        <div className={styles.bar}>
          <KelvoGlassButton
            label="返回"
            icon={<KelvoLineIcon kind="back" size={22} />}
            data-testid="contacts-nav-back"
            onClick={() => page?.maybePop()}
          />
        </div>
      </div>
    </DuoSafeArea>
  );
}

/** A touch is cancelled when it turns into a scroll. */
function putKeyboardAway(): void {
  // Taking the focus from the input is what closes an on-screen keyboard; a focused button keeps
  // its focus.
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}

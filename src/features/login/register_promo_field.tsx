/*
 * Ties the promotion code field to its controller and shows the verdict beside it. Typing goes to
 * `edit`, which withdraws the verdict, and leaving the field starts `check`. The result comes back
 * through `useValue` and sets the flag, the mark at the end of the row and the error line below.
 */
import { useValue } from '../../core/use_value';
import { PreserveSwitcher } from '../../motion/content_swap';
import { useMotionReduce } from '../../motion/motion_scope';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import form from './form.module.css';
import { RegisterErrorLine, RegisterFormRow } from './register_form_row';
import { isRefusal, type RegisterPromoController } from './register_promo_controller';
import styles from './register_promo_field.module.css';

/**
 * Taken from the controller, so it includes `checking` and undefined and follows any verdict added
 * there.
 */
type Verdict = RegisterPromoController['value'];

/** The promotion code, with what the server says of it. */
export function RegisterPromoField({
  promo,
  readOnly,
}: {
  promo: RegisterPromoController;
  readOnly: boolean;
}) {
  // Read once and passed down, so the flag, the mark and the error line agree in each render.
  const verdict = useValue(promo);
  const error = errorText(verdict);
  // `defaultValue` gives only the text to begin with: the member may see ' kelvo ' while the
  // controller holds 'KELVO'. The alert element is there even without an error, because screen
  // readers announce text more reliably when it enters a region that already exists.
  return (
    <div className={styles.field}>
      <div className={form.box}>
        <RegisterFormRow
          label="推广码"
          name="promoCode"
          placeholder="选填"
          defaultValue={promo.code}
          maxLength={16}
          monospace
          autoCapitalize="characters"
          autoComplete="off"
          enterKeyHint="done"
          flagged={isRefusal(verdict)}
          readOnly={readOnly}
          onInput={(event) => promo.edit(event.currentTarget.value)}
          onBlur={() => void promo.check()}
          trailing={<StatusMark verdict={verdict} />}
          data-testid="register-promo"
        />
      </div>
      <div role="alert" className={styles.error}>
        {error && <RegisterErrorLine text={error} />}
      </div>
    </div>
  );
}

function StatusMark({ verdict }: { verdict: Verdict }) {
  const reduce = useMotionReduce();
  // The status element stays while its content is swapped by verdict, for the same reason; with
  // reduced motion the swap is not animated.
  return (
    <div role="status">
      <PreserveSwitcher swapKey={verdict} animate={!reduce} className={styles.mark}>
        {markOf(verdict)}
      </PreserveSwitcher>
    </div>
  );
}

function markOf(verdict: Verdict) {
  switch (verdict) {
    case undefined:
      return null;
    case 'checking':
      return (
        <span role="img" aria-label="正在核对推广码" className={styles.checking}>
          <KelvoSpinLoader size={16} />
        </span>
      );
    case 'valid':
      return (
        <span role="img" aria-label="推广码有效" className={styles.valid}>
          <KelvoLineIcon kind="ok" size={20} />
        </span>
      );
    // Reached by `invalid`, `disabled` and `limited`. The icon has no label because the error line
    // says which of them it is.
    default:
      return (
        <span className={styles.refused}>
          <KelvoLineIcon kind="alert" size={20} />
        </span>
      );
  }
}

/**
 * Undefined for the verdicts that are no refusal, and then no line is drawn.
 */
function errorText(verdict: Verdict): string | undefined {
  if (verdict === 'invalid') return '没有这个推广码，请核对，或留空直接注册。';
  if (verdict === 'disabled') return '推广码已停用，请找推广人要新码，或留空。';
  if (verdict === 'limited') return '核对太频繁，请稍后再试，或留空。';
  return undefined;
}

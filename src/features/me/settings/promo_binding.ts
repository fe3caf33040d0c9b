import * as FailText from '../../../core/fail_text';
import { answerOrRead } from '../../../data/answer_once';
import type { PromoBackfillView } from '../../../protocol/my_settings';
import type { KelvoOverlays } from '../../../widgets/overlays/kelvo_overlays';
import type { Reports } from '../../../widgets/overlays/use_reports';
import * as PromoTexts from './promo_texts';

interface PromoSetup {
  client: {
    getPromoBackfill(): Promise<PromoBackfillView>;
    checkPromoCode(code: string): Promise<string>;
    bindPromoBackfill(code: string): Promise<PromoBackfillView>;
  };
  overlays: Pick<KelvoOverlays, 'actionAlert'>;
  reports: Reports;
  isShown: () => boolean;
  /** What the row is to show from now on. */
  onView: (view: PromoBackfillView) => void;
}

/** Leads the member from a code to its binding, and back to the code where that can be corrected. */
export class PromoBinding {
  readonly #setup: PromoSetup;

  constructor(setup: PromoSetup) {
    this.#setup = setup;
  }

  /** Fails with the server's error. */
  async load(): Promise<PromoBackfillView> {
    const { client, isShown, onView } = this.#setup;
    const view = await client.getPromoBackfill();
    if (isShown()) onView(view);
    return view;
  }

  async run(): Promise<void> {
    let code: string | undefined = '';
    while (code !== undefined && this.#setup.isShown()) {
      const checked = await this.#askForCode(code);
      code = checked && this.#setup.isShown() ? await this.#bind(checked) : undefined;
    }
  }

  /** The code that the server knows; undefined when the member backed out. */
  async #askForCode(value: string): Promise<string | undefined> {
    const { client, overlays } = this.#setup;
    let code = '';
    const check = async (text: string) => {
      code = text.trim().toUpperCase();
      if (!code) return '请输入推广码';
      try {
        const status = await client.checkPromoCode(code);
        if (status === 'valid') return undefined;
        return status === 'disabled' ? PromoTexts.disabledCode : PromoTexts.invalidCode;
      } catch (error) {
        return PromoTexts.correctableProblem(error) ?? FailText.reason(error);
      }
    };
    const agreed = await overlays.actionAlert(check, {
      title: '填写推广码',
      confirmLabel: '下一步',
      field: { kind: 'code', placeholder: '推广人给你的码', value },
    });
    return agreed ? code : undefined;
  }

  /** Gives the code back when the member is to correct it. */
  async #bind(code: string): Promise<string | undefined> {
    const { client, overlays, reports, isShown, onView } = this.#setup;
    let view: PromoBackfillView | undefined;
    let failure: unknown;
    const bind = async () => {
      try {
        view = await answerOrRead(
          client.bindPromoBackfill(code),
          () => client.getPromoBackfill(),
          ({ state }) => state === 'bound',
        );
      } catch (error) {
        failure = error;
      }
      return undefined;
    };
    const agreed = await overlays.actionAlert(bind, {
      title: `绑定推广码 ${code}？`,
      body: '绑定后不能修改或解绑。',
      confirmLabel: '绑定',
      cancelText: '返回',
    });
    if (!isShown()) return undefined;
    if (!agreed) return code;
    if (view?.state === 'bound') {
      onView(view);
      reports.done('已绑定推广码', 'check');
      return undefined;
    }
    const problem = PromoTexts.correctableProblem(failure);
    if (problem) {
      reports.failed(problem);
      return code;
    }
    if (view || PromoTexts.isOver(failure)) {
      const now = await this.load().catch(() => undefined);
      if (now?.state === 'hidden') reports.failed('已经过了补填期限，不能再填推广码。');
      if (now) return undefined;
    }
    reports.failed(FailText.reason(failure));
    return undefined;
  }
}

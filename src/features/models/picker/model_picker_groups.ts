import { isTokenModel } from '../../../data/models/model_switch_candidate_rule';
import type {
  OrgSharedModelView,
  PlatformModelPublicView,
  SubscriptionModelItemView,
  SubscriptionModelsView,
  UserProviderView,
} from '../../../protocol/model';
import type { ModelThinkingCaps } from '../../../protocol/thinking_caps';

/** The platform's models, an organisation's, those behind the member's own keys, and those of a subscription. */
type ModelPickerGroupKind = 'official' | 'corp' | 'mine' | 'sub';

export interface ModelPickerGroupVm {
  readonly kind: ModelPickerGroupKind;
  readonly title: string;
  /** In a pill after the title. */
  readonly badge?: string;
  /** At the other end of the heading. */
  readonly caption?: string;
  /** Never empty. */
  readonly rows: readonly ModelPickerRowVm[];
}

export interface ModelPickerRowVm {
  /** What the agent's record names the model by. */
  readonly ref: string;
  readonly name: string;
  /** May be empty. */
  readonly subtitle: string;
  readonly vendorId?: string;
  readonly thinkingCaps?: ModelThinkingCaps;
}

export function build(
  official: readonly PlatformModelPublicView[],
  providers: readonly UserProviderView[],
  shared: readonly OrgSharedModelView[],
): readonly ModelPickerGroupVm[] {
  const platform: ModelPickerGroupVm = {
    kind: 'official',
    title: '启屿官方',
    caption: '按量计分',
    rows: official.filter(isTokenModel).map((model) => rowOf(model, officialSub(model))),
  };
  const ofOrgs = grouped(shared.filter(isTokenModel), ({ orgId, orgName }) => orgId || orgName);
  const groups = [
    platform,
    ...ofOrgs.map(
      (models): ModelPickerGroupVm => ({
        kind: 'corp',
        title: '企业共享',
        badge: models[0]?.orgName || undefined,
        rows: models.map((model) => rowOf(model, model.remark ?? '')),
      }),
    ),
    ...providers.map(
      ({ name, models }): ModelPickerGroupVm => ({
        kind: 'mine',
        title: `个人 · ${name}`,
        rows: models.map((model) => rowOf(model, `我的密钥 · ${model.api || name}`)),
      }),
    ),
  ];
  return groups.filter(({ rows }) => rows.length > 0);
}

/** What one agent can use by its subscription. */
export function subscriptions(view: SubscriptionModelsView): readonly ModelPickerGroupVm[] {
  if (view.state !== 'ok') return [];
  const models = view.models.filter(({ modelRef }) => modelRef !== '');
  return grouped(models, familyOf).map((family) => {
    const name = family[0]?.familyName;
    return {
      kind: 'sub',
      title: name ? `订阅 · ${name}` : '订阅',
      rows: family.map(({ modelRef: ref, name, vendorId }) => ({
        ref,
        name: name || ref,
        subtitle: ref.startsWith('sub:') ? '' : 'OpenAI Codex',
        vendorId,
      })),
    };
  });
}

/** Only the models whose name holds the words. */
export function filter(
  groups: readonly ModelPickerGroupVm[],
  query: string,
): readonly ModelPickerGroupVm[] {
  const words = query.trim().toLowerCase();
  if (!words) return groups;
  return groups
    .map((group) => ({
      ...group,
      rows: group.rows.filter(({ name }) => name.toLowerCase().includes(words)),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/** The member has no model but the platform's. */
export function ownSourcesEmpty(groups: readonly ModelPickerGroupVm[]): boolean {
  return !groups.some(({ kind }) => kind === 'corp' || kind === 'mine');
}

/** Whether an organisation shares the model. */
export function isCorpRef(ref: string | undefined): boolean {
  return /^op?m_/.test(ref ?? '');
}

/** What the platform asks for the model. */
function officialSub(model: PlatformModelPublicView): string {
  const { sellInputPointsPer1M: input = 0, sellOutputPointsPer1M: output = 0, remark } = model;
  if (input <= 0 && output <= 0) return remark || '按量计费';
  return `输入 ${formatPrice(input)} 分 / 1M · 输出 ${formatPrice(output)} 分 / 1M`;
}

/** Prices can be tiny: the first digit that counts is always there. */
export function formatPrice(points: number): string {
  let decimals = 6;
  while (points > 0 && decimals < 12 && Math.round(points * 10 ** decimals) === 0) decimals++;
  const [whole = '', fraction = ''] = points.toFixed(decimals).split('.');
  const digits = fraction.replace(/0+$/, '');
  return whole.replace(/\B(?=(\d{3})+$)/g, ',') + (digits && `.${digits}`);
}

function rowOf(
  model: Pick<PlatformModelPublicView, 'id' | 'name' | 'vendorId' | 'thinkingCaps'>,
  subtitle: string,
): ModelPickerRowVm {
  const { id: ref, name, vendorId, thinkingCaps } = model;
  return { ref, name, subtitle, vendorId, thinkingCaps };
}

/** Those of one key together, in the order in which they are first met. */
function grouped<T>(items: readonly T[], keyOf: (item: T) => string | undefined): T[][] {
  const groups = new Map<string, T[]>();
  for (const item of items) {
    const key = keyOf(item) ?? '';
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return [...groups.values()];
}

function familyOf({ familyKey, familyName }: SubscriptionModelItemView): string {
  if (!familyName) return '';
  return familyKey ? `k:${familyKey}` : `n:${familyName}`;
}

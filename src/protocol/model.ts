import {
  from,
  listOf,
  optionalFlag,
  optionalNumber,
  optionalText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import { asMap, asText } from '../core/wire_json';
import { personalThinkingCapsFromJson, thinkingCapsFromJson } from './thinking_caps';

const ownerText = (key: string) =>
  from(
    'owner',
    reads((owner) => asText(asMap(owner)?.[key])),
  );
const thinkingCaps = reads((_, model) => thinkingCapsFromJson(model));

/** What an agent's record says of its model, its host and its owner. */
export const AgentModelView = record({
  id: optionalText(),
  account: optionalText(),
  name: optionalText(),
  avatar: optionalText(),
  /** "deleted" for a removed agent. */
  status: optionalText(),
  modelRef: optionalText(),
  modelName: optionalText(),
  modelProvider: optionalText(),
  vendorId: optionalText(),
  /** "ok" when the chosen model can be used. */
  modelState: text('missing'),
  /** "self" when the agent's host manages its model. */
  modelManaged: optionalText(),
  ownerId: ownerText('id'),
  ownerName: ownerText('name'),
  ownerAvatar: ownerText('avatar'),
  hostDeviceId: optionalText(),
  hostDeviceName: optionalText(),
  hostDeviceOnline: optionalFlag(),
});
export type AgentModelView = RecordOf<typeof AgentModelView>;

/** The agent's host manages the model: it cannot be switched here. */
export function selfManaged(agent: AgentModelView): boolean {
  return agent.modelManaged === 'self';
}

/** The chosen model, if it can be used. */
export function currentRef(agent: AgentModelView): string | undefined {
  return agent.modelState === 'ok' ? agent.modelRef : undefined;
}

export function deactivated(agent: AgentModelView): boolean {
  return agent.status === 'deleted';
}

export const SubscriptionModelItemView = record({
  modelRef: text(),
  name: text(),
  vendorId: optionalText(),
  familyKey: optionalText(),
  familyName: optionalText(),
});
export type SubscriptionModelItemView = RecordOf<typeof SubscriptionModelItemView>;

export const SubscriptionModelsView = record({
  /** "ok" when the subscription's models can be used. */
  state: text(),
  models: listOf(SubscriptionModelItemView),
});
export type SubscriptionModelsView = RecordOf<typeof SubscriptionModelsView>;

/** A model that the platform offers. */
export const PlatformModelPublicView = record({
  id: text(),
  name: text(),
  /** "token" or absent for a model that is charged by use. */
  kind: optionalText(),
  remark: optionalText(),
  sellInputPointsPer1M: optionalNumber(),
  sellOutputPointsPer1M: optionalNumber(),
  vendorId: optionalText(),
  thinkingCaps,
});
export type PlatformModelPublicView = RecordOf<typeof PlatformModelPublicView>;

/** A model that an organisation shares with its members. */
export const OrgSharedModelView = record({
  id: text(),
  name: text(),
  kind: optionalText(),
  remark: optionalText(),
  orgId: optionalText(),
  orgName: optionalText(),
  vendorId: optionalText(),
  thinkingCaps,
});
export type OrgSharedModelView = RecordOf<typeof OrgSharedModelView>;

export const UserProviderModelView = record({
  id: text(),
  name: text(),
  /** The word for the provider's interface. */
  api: optionalText(),
  vendorId: optionalText(),
  thinkingCaps: reads((_, model) => personalThinkingCapsFromJson(model)),
});
export type UserProviderModelView = RecordOf<typeof UserProviderModelView>;

/** One of the member's own providers, as a source of models to choose from. */
export const UserProviderView = record({
  name: text(),
  models: listOf(UserProviderModelView),
});
export type UserProviderView = RecordOf<typeof UserProviderView>;

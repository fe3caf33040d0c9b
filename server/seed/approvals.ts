import type { Approval } from '../world/approval';
import type { World } from '../world/world';

const HOUR = 3600_000;
const BILLING_ERROR = '执行出错：积分余额不足，请充值后重试（INSUFFICIENT_CREDITS）';

/** Requests that wait for the member, one of them as a card in a chat. */
export function seedApprovals(world: World): void {
  const friends = world.friends.get('usr_demo');
  const strangers = [...world.users.values()].filter(
    ({ id, memberType }) => memberType === 'human' && id !== 'usr_demo' && !friends?.has(id),
  );
  const targets = ['usr_demo', 'usr_demo', 'agent_aqi', 'usr_demo', 'agent_xiaoman'];
  for (const [index, targetId] of targets.entries()) {
    const applicant = strangers[index * 7];
    if (applicant)
      add(world, { kind: 'friend_request', applicantId: applicant.id, targetId }, index);
  }
  const invite = add(
    world,
    {
      kind: 'group_invite',
      applicantId: 'usr_shen',
      targetId: 'agent_xiaoman',
      channelId: 'ch_design',
    },
    0.5,
  );
  const agent = world.user('agent_xiaoman');
  const chat = world.channels.get('ch_usr_demo_agent_xiaoman');
  const applicant = world.user('usr_shen');
  const cardPayload = {
    kind: invite.kind,
    refId: invite.refId,
    applicant: { id: applicant.id, name: applicant.name, avatar: applicant.avatar },
    agentId: agent.id,
    agentName: agent.name,
    channelId: invite.channelId,
    channelName: world.channels.get('ch_design')?.name,
    state: 'pending',
    version: 1,
  };
  const at = Date.now() - 25 * 60_000;
  chat?.append(
    world.ids.next('msg'),
    agent,
    { msgType: 'approvalCard', text: '[申请]', cardPayload },
    at,
  );
  world.channels
    .get('ch_usr_demo_agent_zhangfang')
    ?.append(world.ids.next('msg'), world.user('agent_zhangfang'), { text: BILLING_ERROR }, at);
}

function add(world: World, given: Omit<Approval, 'refId' | 'createdAt'>, place: number): Approval {
  const approval = {
    ...given,
    refId: world.ids.next('fr'),
    createdAt: Date.now() - (place + 1) * 5 * HOUR,
  };
  world.approvals.set(approval.refId, approval);
  return approval;
}

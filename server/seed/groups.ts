import { Random } from '../core/random';
import { Channel } from '../world/channel';
import type { Draft } from '../world/message';
import type { World } from '../world/world';
import { writeHistory } from './history';
import { TalkDeck, type Topic } from './talk';

const MINUTE = 60_000;
const DAY = 24 * 3600_000;

interface Group {
  readonly id: string;
  readonly name: string;
  readonly messages: number;
  readonly topics: readonly Topic[];
  /** With all its members, or with as many as `size` says. */
  readonly members?: readonly string[];
  readonly size?: number;
  readonly creator?: string;
  readonly agents?: readonly string[];
  readonly announcement?: string;
}

const WORK: readonly Topic[] = ['work', 'engineering', 'mixed'];
const ALL: readonly Topic[] = ['work', 'engineering', 'mixed', 'life'];

const GROUPS: readonly Group[] = [
  {
    id: 'ch_product',
    name: '产品研发大群',
    size: 42,
    messages: 5000,
    topics: ALL,
    agents: ['agent_aqi', 'agent_che', 'agent_keke', 'agent_paidan'],
    announcement:
      '发版时间固定在每周四下午三点。\n\n紧急问题先打值班电话，再在群里说明情况。\n周报链接在共享盘「周报」文件夹。',
  },
  {
    id: 'ch_company',
    name: '云杉科技全员群',
    size: 200,
    messages: 320,
    topics: WORK,
    creator: 'usr_gu',
    agents: ['agent_keke'],
    announcement: '年会定在 12 月 28 日，请大家提前安排好行程。',
  },
  {
    id: 'ch_release',
    name: '发版小分队',
    size: 9,
    messages: 240,
    topics: ['engineering'],
    creator: 'usr_demo2',
    agents: ['agent_che', 'agent_review'],
  },
  {
    id: 'ch_trio',
    name: '林见、周宁、沈一帆',
    members: ['usr_demo', 'usr_demo2', 'usr_shen'],
    messages: 80,
    topics: ALL,
  },
  {
    id: 'ch_design',
    name: '设计评审',
    size: 12,
    messages: 160,
    topics: ['work'],
    creator: 'usr_shen',
    agents: ['agent_mate'],
  },
  {
    id: 'ch_oncall',
    name: '线上值班',
    size: 7,
    messages: 150,
    topics: ['engineering'],
    creator: 'usr_ma',
    agents: ['agent_xunjian', 'agent_paidan'],
  },
  {
    id: 'ch_family',
    name: '相亲相爱一家人',
    members: ['usr_mom', 'usr_dad', 'usr_demo'],
    messages: 60,
    topics: ['family'],
    creator: 'usr_mom',
  },
  {
    id: 'ch_overseas',
    name: 'Overseas Growth 海外增长',
    size: 8,
    messages: 140,
    topics: ['mixed', 'work'],
    creator: 'usr_emma',
    agents: ['agent_paidan'],
  },
  { id: 'ch_lunch', name: '今天吃什么', size: 11, messages: 130, topics: ['life'] },
  {
    id: 'ch_badminton',
    name: '周二羽毛球 🏸',
    size: 16,
    messages: 110,
    topics: ['life'],
    creator: 'usr_zhao',
  },
  {
    id: 'ch_readers',
    name: '周末读书会',
    size: 15,
    messages: 90,
    topics: ['life'],
    agents: ['agent_paidan'],
  },
  { id: 'ch_closed', name: '星河项目（已结束）', size: 14, messages: 70, topics: WORK },
  ...'远山集团 青禾超市 明德学校 海拓物流 安和医院 南风酒店 启明书店 百川银行'
    .split(' ')
    .map((client, index) => ({
      id: `ch_client_${index + 1}`,
      name: `${client} × 云杉对接群`,
      size: 4 + index * 3,
      messages: 20 + index * 5,
      topics: ['work'] as const,
      creator: 'usr_gu',
      agents: ['agent_lingling'],
    })),
];

export function seedGroups(
  world: World,
  attachments: readonly Draft[],
  specials: readonly Draft[],
): void {
  const random = new Random('groups');
  const crowd = [...world.users.values()]
    .filter(({ id, memberType }) => memberType === 'human' && !['usr_mom', 'usr_dad'].includes(id))
    .map((user) => user.id);
  for (const [index, group] of GROUPS.entries()) {
    const { id, name, topics, messages, creator = 'usr_demo', agents = [], size = 0 } = group;
    const channel = new Channel(id, 'group', name, creator, Date.now() - 400 * DAY);
    const people = [...new Set([creator, ...crowd])].slice(0, size - agents.length);
    const members = group.members ?? people;
    for (const member of [...members, ...agents]) channel.join(member);
    if (group.announcement) {
      channel.announcement = group.announcement;
      channel.announcementTs = Date.now() - 5 * DAY;
    }
    world.channels.set(id, channel);
    writeHistory(world, channel, random, {
      count: messages,
      until: Date.now() - (index ** 2.2 * 4 + random.between(12, 30)) * MINUTE,
      deck: new TalkDeck(random, topics),
      speakers: members.slice(0, 24).map((member) => world.user(member)),
      attachments: id === 'ch_product' ? [...attachments, ...specials] : attachments,
    });
  }
}

import { Random } from '../core/random';
import { answerTo } from '../live/answers';
import type { Channel } from '../world/channel';
import { raiseDecisions } from '../world/decisions';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { openChat } from './direct_chats';
import { QUESTIONS } from './texts/questions';

const MINUTE = 60_000;
const OTHERS_AGENTS = ['agent_mate', 'agent_keke', 'agent_lingling', 'agent_che'];

/** Chats with the member's own agents, their guides, and agents of other people. */
export function seedAgentChats(world: World): void {
  const random = new Random('agent chats');
  for (const userId of ['usr_demo', 'usr_demo2']) {
    const agents = [...world.agents.values()].filter(
      ({ id, ownerId }) =>
        ownerId === userId || (userId === 'usr_demo' && OTHERS_AGENTS.includes(id)),
    );
    for (const [index, { id, builtinRole }] of agents.entries()) {
      const agent = world.user(id);
      const channel = openChat(world, userId, agent);
      const until = Date.now() - (index ** 2 * 35 + random.between(3, 30)) * MINUTE;
      if (builtinRole) welcome(world, channel, agent, until);
      else converse(world, channel, world.user(userId), agent, random, until);
    }
  }
  const asked = world.channels.get('ch_usr_demo_agent_aqi');
  if (asked) askForDecision(world, asked);
}

function converse(
  world: World,
  channel: Channel,
  owner: User,
  agent: User,
  random: Random,
  until: number,
): void {
  const questions = random.sample([...QUESTIONS.keys()], agent.ownerId === owner.id ? 18 : 6);
  for (const [index, text] of questions.entries()) {
    const at = until - (questions.length - index) * 7 * 60 * MINUTE;
    const projectKey = agent.id === 'agent_aqi' && index % 4 === 3 ? 'proj_member' : undefined;
    const question = channel.append(world.ids.next('msg'), owner, { text, projectKey }, at);
    const answer = answerTo(question, agent, random);
    const reply = { text: answer.text, projectKey };
    channel.append(world.ids.next('msg'), agent, reply, at + 20_000);
  }
}

function welcome(world: World, channel: Channel, guide: User, at: number): void {
  const texts = [
    '你好，我是这台电脑的引导员 👋\n\n你的数字同事会在这台电脑上工作。电脑关机时，他们也会下班。',
    '第一次来，可以试试：\n\n1. 新建一位数字同事，告诉他**负责什么**\n2. 把他拉进一个群\n3. 在群里 @ 他，交代第一件事',
  ];
  for (const text of texts) channel.append(world.ids.next('msg'), guide, { text }, at);
}

function askForDecision(world: World, channel: Channel): void {
  const agent = world.user('agent_aqi');
  const ask = channel.append(
    world.ids.next('msg'),
    world.user('usr_demo'),
    { text: '排期上有什么要我决策的吗' },
    Date.now() - 6 * MINUTE,
  );
  const { text, questions = [] } = answerTo(ask, agent, new Random('decision'));
  const message = channel.append(world.ids.next('msg'), agent, { text }, Date.now() - 5 * MINUTE);
  raiseDecisions(world, message, 'usr_demo', questions);
}

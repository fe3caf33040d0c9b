import { newTask } from '../../server/projects/task_changes';
import type { RunningServer } from '../../server/start_server';
import { Channel } from '../../server/world/channel';

/** The whole company, a project and a chat with one agent, after years. */
export const grown = {
  chats: 3000,
  groupId: 'grown_group',
  members: 5000,
  projectId: 'proj_member',
  tasks: 3000,
  talkId: 'ch_product',
  messages: 6000,
} as const;

const me = 'usr_demo';

/** Lets the world of the local server grow for years, without telling anybody who is connected. */
export function growWorld({ world }: RunningServer): void {
  const now = Date.now();
  const people = [...world.users.values()].filter(({ id }) => id !== me);
  const agents = people.filter(({ memberType }) => memberType === 'agent');
  const humans = people.filter(({ memberType }) => memberType === 'human');

  const group = new Channel(grown.groupId, 'group', '全体同事', me, now);
  group.join(me);
  for (let i = 0; group.members.size < grown.members - agents.length; i++) {
    const id = `grown_${i}`;
    const name = `${humans[i % humans.length]?.name}${i}`;
    world.users.set(id, { id, account: id, name, memberType: 'human' });
    group.join(id);
  }
  // Whoever came last stands last: the agents.
  for (const { id } of agents) group.join(id);
  group.append(`${group.id}_m`, humans[0] ?? world.user(me), { text: '大家好' }, now);
  world.channels.set(group.id, group);

  const own = [...world.channels.values()].filter((channel) => channel.members.has(me)).length;
  for (let i = own; i < grown.chats; i++) {
    const at = now - i * 3_600_000;
    const chat = new Channel(`grown_${i}`, 'group', `第 ${i} 个群`, me, at);
    const members = humans.slice(i % 200, (i % 200) + (i % 9) + 1);
    for (const { id } of members) chat.join(id);
    chat.append(`${chat.id}_m`, members[0] ?? world.user(me), { text: '大家好' }, at);
    chat.join(me);
    world.channels.set(chat.id, chat);
  }

  for (let i = 0; i < grown.tasks; i++) {
    newTask(world, {
      projectId: grown.projectId,
      title: `第 ${i} 张单`,
      content: '',
      creatorId: me,
      status: i % 10 === 0 ? 'todo' : 'done',
      createdAt: now - i * 3_600_000,
      updatedAt: now - i * 3_600_000,
    });
  }

  const talk = world.channel(grown.talkId, me);
  const before = talk.messages.splice(0);
  const writers = [...talk.members.keys()].map((id) => world.user(id));
  for (let i = before.length; i < grown.messages; i++) {
    const at = (before[0]?.ts ?? now) - (grown.messages - i) * 600_000;
    const text = `第 ${i} 句。`.repeat(1 + (i % 7) ** 2);
    talk.append(`${talk.id}_old_${i}`, writers[i % writers.length] ?? world.user(me), { text }, at);
  }
  for (const message of before) {
    const { orderSeq } = talk.append(message.id, world.user(message.senderId), {}, message.ts);
    talk.messages[talk.messages.length - 1] = { ...message, orderSeq };
  }
  for (const id of talk.members.keys()) talk.join(id);
}

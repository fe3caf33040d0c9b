/*
 * Builds the demo projects with their missions and tasks, and afterwards ties them to chat
 * channels. seedProjects goes through the plans, then adds the special tasks and the routine
 * project; one Random runs through these steps, so the order of calls decides what is drawn. Users
 * must be in the world beforehand, because a project takes its members' duties from their titles.
 * bindProjectGroups is a second pass for later, when channels exist to receive the mission cards.
 * Times are counted back from Date.now().
 */
import { Random } from '../core/random';
import { summaryOf } from '../projects/mission_changes';
import type { Mission, Project, Task, TaskStatus } from '../projects/records';
import { tasksOf } from '../projects/task_rules';
import { missionCard } from '../projects/telling';
import type { World } from '../world/world';
import { seedSpecialTasks } from './special_tasks';
import { PEOPLE, seedTask, WORKERS } from './tasks';
import { PROJECT_PLANS, type ProjectPlan, ROUTINE_WORK } from './texts/project_plans';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Projects in the middle of their work: some tasks done, some running, some asking for an answer. */
export function seedProjects(world: World): void {
  // The fixed seed makes the draws repeat at each start; a draw added early in the sequence
  // changes the tasks after it.
  const random = new Random('projects');
  for (const plan of PROJECT_PLANS) seedProject(world, random, plan);
  // Has to follow the loop: it attaches tasks to the missions of proj_member, and would find none
  // before they are seeded.
  seedSpecialTasks(world, 'proj_member');
  seedRoutineProject(world, random);
}

function addProject(world: World, plan: Omit<ProjectPlan, 'missions' | 'tasks'>): Project {
  const { id, name, background, channelId } = plan;
  const createdAt = Date.now() - 70 * DAY;
  const project: Project = {
    id,
    name,
    background,
    orgId: 'org_yunshan',
    creatorId: 'usr_demo',
    createdAt,
    updatedAt: Date.now() - HOUR,
    members: new Map(),
    channels: new Map(),
    localEnvs: new Map(),
  };
  for (const memberId of [...PEOPLE, ...WORKERS, 'agent_paidan', 'agent_xunjian']) {
    const role = memberId === 'usr_demo' ? 'owner' : 'member';
    // The duty is copied from the user's title at this moment, so a later change of the title does
    // not reach the project.
    project.members.set(memberId, { role, joinedAt: createdAt, duty: world.user(memberId).title });
  }
  if (channelId) project.channels.set(channelId, { boundAt: createdAt, boundBy: 'usr_demo' });
  world.projects.set(id, project);
  return project;
}

function seedProject(world: World, random: Random, plan: ProjectPlan): void {
  const project = addProject(world, plan);
  for (const [index, { name, description, tasks, ended }] of plan.missions.entries()) {
    // The first mission is 6 days old, the second 11, the fourth 21, all well inside the project's
    // 70 days.
    const createdAt = Date.now() - (6 + index * 5) * DAY;
    const mission: Mission = {
      missionId: world.ids.next('mission'),
      projectId: project.id,
      name,
      description,
      initiatorId: 'usr_demo',
      coordinatorAgentId: 'agent_paidan',
      sourceChannelId: plan.channelId,
      status: 'active',
      createdAt,
      updatedAt: createdAt,
      swarm: index === 0,
      nudges: [],
    };
    world.missions.set(mission.missionId, mission);
    const done = ended ? tasks.length : Math.ceil(tasks.length * 0.4);
    let before: Task | undefined;
    for (const [place, title] of tasks.entries()) {
      // Each task is blocked by the one before it. Creation times lie two hours apart, and finish
      // uses at most 10 + 90 minutes, so a done task ends before the next is created. The assignee
      // is spread in only for places after the running one: seedTask lets given keys win, and an
      // explicit undefined would wipe out its own choice.
      before = seedTask(world, random, {
        projectId: project.id,
        title,
        status: place < done ? 'done' : place === done ? 'in_progress' : 'todo',
        ...(place > done && { assigneeId: random.pick(WORKERS) }),
        missionId: mission.missionId,
        blockedBy: before ? [before.taskId] : [],
        parentId: place % 4 === 3 ? before?.taskId : undefined,
        createdAt: Date.now() - (tasks.length - place) * 2 * HOUR,
        doneAt:
          ended === 'unsummed' && place === tasks.length - 1 ? Date.now() - 2 * MINUTE : undefined,
      });
      mission.updatedAt = Math.max(mission.updatedAt, before.updatedAt);
    }
    // An "unsummed" mission skips this and stays active although its tasks are done. A completed
    // one ends three minutes after its latest task, and the summary is made last, when tasks and
    // end are in place.
    if (ended === 'completed') {
      mission.status = ended;
      mission.updatedAt += 3 * MINUTE;
      mission.completedAt = mission.updatedAt;
      mission.summary = summaryOf(world, mission);
    }
  }
  // Assigned by position, starting over after six. The running task at place 1 comes before the
  // queued one at place 5, so there is somebody's work for it to wait behind.
  const statuses: readonly TaskStatus[] = [
    'todo',
    'in_progress',
    'done',
    'todo',
    'cancelled',
    'queued',
  ];
  for (const [place, title] of plan.tasks.entries()) {
    const status = statuses[place % statuses.length] ?? 'todo';
    // Only behind somebody's other work does a task queue.
    const busy = tasksOf(world, project.id).find((task) => task.status === 'in_progress');
    seedTask(world, random, {
      projectId: project.id,
      title,
      status,
      ...(status === 'queued' && { assigneeId: busy?.assigneeId }),
      createdAt: Date.now() - random.between(5, 200) * HOUR,
    });
  }
}

function seedRoutineProject(world: World, random: Random): void {
  const project = addProject(world, {
    id: 'proj_knowledge',
    name: '客服知识库',
    background: '把客服每天回答的问题写成文章，让 Agent 先答，答不了再转人工。',
  });
  for (const verb of ROUTINE_WORK.verbs) {
    for (const thing of ROUTINE_WORK.things) {
      seedTask(world, random, {
        projectId: project.id,
        title: `${verb}${thing}`,
        status: random.pick(['todo', 'todo', 'todo', 'done', 'done', 'cancelled']),
        createdAt: Date.now() - random.between(2, 1500) * HOUR,
      });
    }
  }
}

/** Links the groups of projects to them and posts a card for every mission that runs there. */
export function bindProjectGroups(world: World): void {
  for (const project of world.projects.values()) {
    for (const channelId of project.channels.keys()) {
      const channel = world.channels.get(channelId);
      if (channel) channel.projectId = project.id;
    }
  }
  for (const mission of world.missions.values()) {
    const channel = world.channels.get(mission.sourceChannelId ?? '');
    const coordinator = world.user(mission.coordinatorAgentId);
    // No card goes to a channel that is absent or that the coordinator has not joined, since the
    // coordinator is the sender.
    if (!channel?.members.has(coordinator.id)) continue;
    const cardPayload = missionCard(world, mission, 1);
    const draft = { msgType: 'missionCard', text: `[Mission] ${mission.name}`, cardPayload };
    const at = Date.now() - 11 * MINUTE;
    // The mission keeps the id of its card, so that the message can be found again from the
    // mission.
    mission.cardMessageId = channel.append(world.ids.next('msg'), coordinator, draft, at).id;
  }
}

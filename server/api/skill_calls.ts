import type { FastifyInstance } from 'fastify';
import { ApiError, notFound } from '../core/api_error';
import { pageOf } from '../core/page';
import { type Call, textOf } from '../core/request_values';
import type { Skill } from '../world/catalogue';
import type { ServerContext } from './context';

const DAY = 24 * 3600_000;

/** Skills of a member's agents: shared by all of them, of a single one, or built in. */
export function skillCalls(app: FastifyInstance, { world }: ServerContext): void {
  const began = Date.now();
  // What is read often was read lately.
  const lastReadOf = ({ readCount }: Skill) => began - Math.round(DAY / Math.max(1, readCount));

  const view = (skill: Skill) => {
    const { ownerId, content, readCount, ...shown } = skill;
    return {
      ...shown,
      location: `~/.kelvo/skills/${skill.dirName}`,
      agentName: skill.agentId && world.user(skill.agentId).name,
      usage: {
        readCount,
        lastReadAtMs: lastReadOf(skill),
        lastAgentId: 'agent_aqi',
        lastAgentName: '阿启',
        agentCount: 1,
      },
    };
  };

  const own = (memberId: string) => world.skills.filter((skill) => skill.ownerId === memberId);

  const at = (memberId: string, place: Readonly<Record<string, unknown>>) =>
    own(memberId).find(
      (one) =>
        one.dirName === place.dirName &&
        one.level === place.level &&
        (one.agentId ?? '') === textOf(place.agentId),
    );

  function find(memberId: string, place: Readonly<Record<string, unknown>>): Skill {
    const skill = at(memberId, place);
    if (!skill) throw notFound('技能');
    return skill;
  }

  app.get<Call>('/api/skills', async ({ query, member }) => {
    const { agentId } = query;
    const skills = own(member.id).filter(
      (skill) => !agentId || (!skill.archived && (!skill.agentId || skill.agentId === agentId)),
    );
    const page = pageOf(skills, (skill) => [skill.archived ? 1 : 0, skill.dirName], query);
    return {
      skills: page.items.map((skill) => ({ ...view(skill), shadowedLevels: [] })),
      total: skills.length,
      diagnostics: [],
      nextCursor: page.nextCursor,
    };
  });

  app.get<Call>('/api/skills/usage', async ({ query, member }) => {
    const skill = own(member.id).find((one) => one.dirName === query.dirName);
    if (!skill?.readCount) return { usageStats: [] };
    const { agentId = 'agent_aqi', readCount } = skill;
    const agentName = world.user(agentId).name;
    return {
      usageStats: [{ agentId, agentName, readCount, lastReadAtMs: lastReadOf(skill) }],
    };
  });

  app.get<Call>('/api/skills/detail', async ({ query, member }) => {
    const skill = find(member.id, query);
    return { detail: { ...view(skill), content: skill.content, diagnostics: [] } };
  });

  app.post<Call>('/api/skills/install', async ({ body, member }) => {
    const dirName = folderOf(Buffer.from(textOf(body.zipBase64), 'base64'));
    const place = {
      dirName,
      level: body.level === 'agent' ? ('agent' as const) : ('machine' as const),
      agentId: textOf(body.agentId) || undefined,
    };
    const known = at(member.id, place);
    if (known && !known.archived) throw new ApiError(409, 'SKILL_EXISTS', '同级已有同名技能');
    // What was uninstalled makes room.
    if (known) world.skills.splice(world.skills.indexOf(known), 1);
    const skill: Skill = {
      ...place,
      ownerId: member.id,
      name: dirName,
      description: '刚刚安装的技能',
      content: `# ${dirName}`,
      readCount: 0,
      archived: false,
    };
    world.skills.push(skill);
    return { installed: view(skill) };
  });

  app.post<Call>('/api/skills/uninstall', async ({ body, member }) => {
    find(member.id, body).archived = true;
    return { uninstalled: true };
  });

  app.post<Call>('/api/skills/restore', async ({ body, member }) => {
    find(member.id, body).archived = false;
    return { restored: true };
  });
}

/** The folder at the top of a zip file, from the name of its first entry. */
function folderOf(zip: Buffer): string {
  const isZip = zip.length > 30 && zip.readUInt32LE(0) === 0x04034b50;
  const name = isZip ? zip.toString('utf8', 30, 30 + zip.readUInt16LE(26)) : '';
  const folder = name.split('/')[0]?.replace(/\.\w+$/, '');
  if (!folder) throw new ApiError(400, 'SKILL_PACKAGE_INVALID', '不是有效的技能包');
  return folder;
}

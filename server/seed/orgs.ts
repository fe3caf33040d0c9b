import { Random } from '../core/random';
import type { Department, Org, OrgMembership } from '../world/org';
import type { World } from '../world/world';

const DEPARTMENTS: readonly Department[] = [
  { id: 'dept_product', name: '产品部' },
  { id: 'dept_growth', name: '增长组', parentId: 'dept_product' },
  { id: 'dept_design', name: '设计组', parentId: 'dept_product' },
  { id: 'dept_engineering', name: '研发部' },
  { id: 'dept_client', name: '客户端', parentId: 'dept_engineering' },
  { id: 'dept_server', name: '服务端', parentId: 'dept_engineering' },
  { id: 'dept_quality', name: '质量组', parentId: 'dept_engineering' },
  { id: 'dept_sales', name: '客户与市场' },
  { id: 'dept_support', name: '行政与支持' },
];

export function seedOrgs(world: World): void {
  const random = new Random('orgs');
  const people = [...world.users.values()].filter((user) => user.memberType === 'human');
  const colleagues = people.filter(
    ({ id }) => !['usr_mom', 'usr_dad', 'usr_song', 'usr_zhao'].includes(id),
  );
  const company = add(world, 'org_yunshan', '云杉科技', DEPARTMENTS);
  for (const { id, title } of colleagues.slice(0, 190)) {
    const departmentId = random.pick(DEPARTMENTS).id;
    company.members.set(id, { role: 'member', departmentId, title });
  }
  for (const id of ['agent_aqi', 'agent_keke', 'agent_che']) {
    company.members.set(id, { role: 'member', departmentId: 'dept_support' });
  }
  const leads: Record<string, OrgMembership> = {
    usr_gu: { role: 'owner', title: '总经理' },
    usr_demo: { role: 'admin', departmentId: 'dept_product', title: '产品负责人' },
    usr_demo2: { role: 'admin', departmentId: 'dept_engineering', title: '研发负责人' },
  };
  for (const [id, membership] of Object.entries(leads)) company.members.set(id, membership);

  const club = add(world, 'org_readers', '周末读书会', []);
  club.members.set('usr_demo', { role: 'owner', title: '发起人' });
  for (const { id } of random.sample(people, 14)) club.members.set(id, { role: 'member' });
  club.members.set('usr_demo', { role: 'owner', title: '发起人' });

  const studio = add(world, 'org_old', '旧时光工作室', []);
  studio.status = 'dissolved';
  studio.members.set('usr_demo', { role: 'member' });

  for (const org of [company, club]) {
    const strangers = people.filter(({ id }) => !org.members.has(id));
    for (const applicant of random.sample(strangers, org === company ? 5 : 2)) {
      const id = world.ids.next('join');
      org.joinRequests.set(id, {
        id,
        requestType: 'join',
        applicantId: applicant.id,
        title: applicant.title,
        createdAt: Date.now() - random.between(1, 90) * 3600_000,
      });
    }
  }
}

function add(world: World, id: string, name: string, departments: readonly Department[]): Org {
  const org: Org = {
    id,
    name,
    status: 'active',
    departments,
    members: new Map(),
    joinRequests: new Map(),
  };
  world.orgs.set(id, org);
  return org;
}

import { Random } from '../core/random';
import { newAccount } from '../world/account';
import { befriend } from '../world/approvals';
import type { User } from '../world/user';
import type { World } from '../world/world';
import { personNames } from './names';

const DAY = 24 * 3600_000;
const STRANGERS = 260;

/** The people that stories are told about: id, account, name, title, signature. */
const CAST: readonly (readonly [string, string, string, string, string])[] = [
  ['usr_demo', 'demo', '林见', '产品负责人', '把复杂留给自己，把简单留给用户'],
  ['usr_demo2', 'demo2', '周宁', '研发负责人', '先跑起来，再跑得快'],
  ['usr_shen', 'shenyifan', '沈一帆', '设计总监', '少即是多，但要多想'],
  ['usr_gu', 'gumingyuan', '顾明远', '企业服务经理', '客户的问题就是我的日程'],
  ['usr_he', 'hemiao', '何苗', '硬件供应链', '交期！交期！交期！'],
  ['usr_emma', 'emmalin', 'Emma Lin', 'Head of Growth, Overseas', 'Based in Singapore · UTC+8'],
  ['usr_tang', 'tangguo', '唐果', '前端工程师', '正在重构中，请勿打扰'],
  ['usr_lu', 'luchuan', '陆川', '后端工程师', ''],
  ['usr_xu', 'xunuo', '许诺', '测试工程师', '没有测过的代码，就是没写完的代码'],
  ['usr_jiang', 'jiangxin', '江心', '数据分析师', '数字不会说谎，口径会'],
  ['usr_qiao', 'qiaoan', '乔安', '用户研究', '今天你访谈了吗'],
  ['usr_ma', 'mateng', '马腾', '运维工程师', '一切正常，暂时'],
  ['usr_bai', 'bailu', '白露', '人力资源', '欢迎推荐优秀的同学'],
  ['usr_wen', 'wenruo', '文若', '法务', ''],
  ['usr_ding', 'dingdang', '丁当', '客服主管', '您好，请问有什么可以帮您'],
  ['usr_kim', 'kimseo', 'Kim Seo-yeon', 'iOS Engineer', 'shipping things'],
  ['usr_fang', 'fangyuan', '方圆', '行政', '下午茶周三周五'],
  ['usr_mom', 'linmama', '妈妈', '', '平平安安'],
  ['usr_dad', 'laolin1962', '爸爸', '', '钓鱼去'],
  ['usr_song', 'songhe', '宋禾', '摄影师', '接约拍，周末有空'],
  ['usr_zhao', 'zhaolaoshi', '赵老师', '羽毛球教练', '周二周四晚七点'],
];

const TITLES =
  '产品经理 前端工程师 后端工程师 测试工程师 交互设计师 视觉设计师 数据工程师 算法工程师 运营专员 市场经理 销售经理 客户成功 财务 采购 行政 实习生 架构师 内容编辑 项目经理 售前顾问'.split(
    ' ',
  );

export function seedPeople(world: World): void {
  const random = new Random('people');
  const add = (user: Omit<User, 'memberType'>) =>
    world.users.set(user.id, { ...user, memberType: 'human', online: random.chance(0.4) });

  for (const [id, account, name, title, signature] of CAST) {
    add({ id, account, name, title, signature, avatar: `/uploads/avatars/${id}.png` });
  }
  const names = personNames(random, new Set(CAST.map(([, , name]) => name)));
  for (let index = 1; index <= STRANGERS; index++) {
    const { name, account } = names.next().value;
    const id = `usr_${String(index).padStart(3, '0')}`;
    const avatar = random.chance(0.85) ? `/uploads/avatars/${id}.png` : undefined;
    add({ id, account, name, title: random.pick(TITLES), avatar });
  }

  for (const id of ['usr_demo', 'usr_demo2']) {
    world.user(id).online = false;
    const account = newAccount(id, 'demo1234', Date.now() - 20 * DAY);
    world.accounts.set(id, { ...account, giftUnits: 500_000 });
  }
  const others = [...world.users.keys()].filter((id) => !world.accounts.has(id));
  for (const friend of ['usr_demo2', ...others.slice(0, 110)]) befriend(world, 'usr_demo', friend);
  for (const friend of random.sample(others, 60)) befriend(world, 'usr_demo2', friend);
  const remarks = { usr_zhao: '赵教练', usr_song: '宋禾（摄影）', usr_fang: '方圆 行政' };
  for (const [id, remark] of Object.entries(remarks)) {
    const friendship = world.friends.get('usr_demo')?.get(id);
    if (friendship) friendship.remark = remark;
  }
}

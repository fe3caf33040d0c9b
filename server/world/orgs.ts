/*
 * Answers questions about membership in organisations by scanning them all; nothing is stored or
 * changed here.
 */
import type { Org } from './org';
import type { World } from './world';

export const orgsOf = (world: World, userId: string): Org[] =>
  [...world.orgs.values()].filter((org) => org.members.has(userId));

/** Where a member stands in the organisation it shares with the viewer. */
export function orgLineOf(world: World, userId: string, viewerId: string) {
  // With several shared active organisations, the one added to the world first wins.
  const org = orgsOf(world, userId).find(
    (one) => one.members.has(viewerId) && one.status === 'active',
  );
  const membership = org?.members.get(userId);
  if (!org || !membership) return undefined;
  const deptPath: string[] = [];
  let department = org.departments.find((one) => one.id === membership.departmentId);
  // Climbs from the member's department to the top, putting each parent in front: Backend under
  // Engineering gives ['Engineering', 'Backend']. Without a department the path stays empty.
  while (department) {
    deptPath.unshift(department.name);
    const { parentId } = department;
    department = org.departments.find((one) => one.id === parentId);
  }
  return { orgId: org.id, orgName: org.name, deptPath, title: membership.title };
}

/**
 * Somebody outside the organisation has no role and gets false.
 */
export const isAdmin = (org: Org, userId: string) =>
  ['owner', 'admin'].includes(org.members.get(userId)?.role ?? '');

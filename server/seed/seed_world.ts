/*
 * Fills the world by running the seeding steps in the order in which they depend on each other.
 * People and agents come before projects, which read their titles, and projects are bound to
 * channels after the chats are seeded. The attachment drafts are made once and shared by group and
 * direct chats.
 */
import { Random } from '../core/random';
import { drawAvatar } from '../drawing/avatar';
import type { World } from '../world/world';
import { seedAgentChats } from './agent_chats';
import { seedAgents } from './agents';
import { seedApprovals } from './approvals';
import { attachmentDrafts } from './attachments';
import { specialDrafts } from './cards';
import { seedCatalogue } from './catalogue';
import { seedDirectChats } from './direct_chats';
import { seedGroups } from './groups';
import { seedListState } from './list_state';
import { seedMemories } from './memories';
import { seedOrgs } from './orgs';
import { seedPeople } from './people';
import { bindProjectGroups, seedProjects } from './projects';

/** Fills an empty world: always the same one, told from the moment of the start. */
export function seedWorld(world: World): void {
  seedPeople(world);
  seedAgents(world);
  seedCatalogue(world);
  seedOrgs(world);
  promiseAvatars(world);
  seedProjects(world);
  const attachments = attachmentDrafts(world);
  seedGroups(world, attachments, specialDrafts(world, new Random('cards')));
  seedDirectChats(world, attachments);
  seedAgentChats(world);
  // Needs missions and channels together: a channel not yet in the world is passed over silently,
  // without link or card.
  bindProjectGroups(world);
  seedApprovals(world);
  seedMemories(world);
  seedListState(world);
}

function promiseAvatars(world: World): void {
  for (const user of world.users.values()) {
    const { id, avatar, memberType } = user;
    if (!avatar) continue;
    // Replaces the avatar with what the file store returns for it, and hands over a function
    // instead of a drawn picture. Users without an avatar keep none.
    user.avatar = world.files.promise(avatar, () => ({
      body: drawAvatar(id, memberType === 'agent'),
      mime: 'image/png',
      name: `${id}.png`,
    }));
  }
}

/*
 * Sets up the owner's part of an archive: it builds one sections controller from the app's shared
 * client, contacts and reads, starts its loading, and draws the friends, skills, jobs and deletion
 * from it. All four sections work on that same controller, so what one of them changes is seen by
 * the others. Word of a deletion goes up through onDeleted, as leaving the page is up to the
 * caller.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useProvider } from '../../../../core/use_provider';
import * as DataProviders from '../../../../data/data_providers';
import type { AgentArchiveView } from '../../../../protocol/agent_archive';
import type { AgentPages } from '../../open';
import { AgentArchiveSectionsController } from '../agent_archive_sections_controller';
import { CronSection } from './cron_section';
import { DeleteSection } from './delete_section';
import { FriendsSection } from './friends_section';
import { SkillsSection } from './skills_section';

/** What only its owner sees of an agent: whom it knows, what it can do and will do, and the way to end it. */
export function AgentArchiveSections({
  agent,
  viewerId,
  pages,
  onDeleted,
}: {
  agent: AgentArchiveView;
  viewerId: string;
  pages: AgentPages;
  onDeleted: () => void;
}) {
  const client = useProvider(DataProviders.restClient);
  const contacts = useProvider(DataProviders.contactsRepository);
  const reads = useProvider(DataProviders.steadyReads);
  const sections = useOwned(
    () =>
      new AgentArchiveSectionsController({ agentId: agent.id, viewerId, client, contacts, reads }),
  );
  // Loading starts after the first render and not in the factory above, which keeps requests out
  // of rendering. It runs again only if the controller is replaced.
  useEffect(() => sections.load(), [sections]);
  return (
    <>
      <FriendsSection sections={sections} pages={pages} />
      <SkillsSection sections={sections} />
      <CronSection sections={sections} />
      <DeleteSection sections={sections} name={agent.name} onDeleted={onDeleted} />
    </>
  );
}

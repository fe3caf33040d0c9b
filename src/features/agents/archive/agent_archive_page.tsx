/*
 * Shows one agent's archive: it creates a controller, has it load the record, and follows its
 * status to choose between skeleton, retry, notice and full content. The record in the
 * controller's cell fills the page and, with the viewer's id, decides whether the owner's parts
 * appear. News about the agent or about friendships goes to the controller, and the page redraws
 * from the values that change there.
 */
import { useEffect, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useNewsOf } from '../../../data/people/use_news_of';
import { ArriveFade } from '../../../motion/arrive_fade';
import { usePage, usePageStack } from '../../../motion/pages/page_context';
import { Pressable } from '../../../motion/pressable';
import { type AgentArchiveView, isOwnedBy } from '../../../protocol/agent_archive';
import { KelvoGlassSurface } from '../../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayFrame } from '../../../widgets/overlays/overlay_frame';
import { ContactsNavScaffold } from '../../../widgets/pages/contacts_nav_scaffold';
import { ContactsStateZone } from '../../../widgets/pages/contacts_state_zone';
import { useAgentForm } from '../form/use_agent_form';
import type { AgentPages } from '../open';
import { AgentArchiveController, type AgentArchiveStatus } from './agent_archive_controller';
import styles from './agent_archive_page.module.css';
import { ArchiveFriendTile } from './archive_friend_tile';
import { ArchiveHead } from './archive_head';
import { ArchiveLinks } from './archive_links';
import { ArchiveSkeleton } from './archive_skeleton';
import { AgentArchiveSections } from './sections/agent_archive_sections';
import { ArchiveOverview } from './settings/archive_overview';
import { ProjectManageSection } from './settings/archive_switches';

/**
 * Passed on only while the edit button is there; without it the bar gets a width of 0.
 */
const editWidth = 66;

/** One agent: who it is and how it runs, and for its owner all that can be set. */
export function AgentArchivePage({ agentId, pages }: { agentId: string; pages: AgentPages }) {
  const controller = useArchive(agentId);
  const status = useStatusWhileOpen(controller);
  const agent = useValue(controller.cell);
  // The cell can still hold the record after the agent is gone, so the status has to be checked as
  // well; otherwise the edit button would stay above the notice.
  const isOwner = agent !== undefined && status !== 'gone' && isOwnedBy(agent, controller.viewerId);
  const openForm = useAgentForm();
  const { pad } = useOverlayFrame();
  // The form gets the shared cell rather than a copy of the record. The read afterwards does not
  // bring back the skeleton: a refresh moves the status only to `gone`, and a failed one leaves
  // the page as it is.
  const edit = async () => {
    await openForm(controller.cell);
    await controller.refreshSilently();
  };
  // The status is the key of the body, so each change of it mounts a new one, while a change of
  // the record alone updates the body in place. Only `loaded` counts as an arrival.
  return (
    <ContactsNavScaffold
      title={agent?.name ?? ''}
      titleAlways={status === 'gone'}
      grouped
      trailing={isOwner && <EditButton onClick={() => void edit()} />}
      trailingWidth={isOwner ? editWidth : 0}
    >
      <ArriveFade
        key={status}
        arrive={status === 'loaded'}
        className={`${styles.content} ${pad ? styles.pad : ''}`}
      >
        {status === 'loading' && <ArchiveSkeleton />}
        {status === 'error' && (
          <ContactsStateZone
            failed
            icon={<KelvoLineIcon kind="alert" size={28} />}
            title="没能载入档案"
            text="请检查网络，稍后重新打开。"
            top={160}
            onRetry={() => controller.load()}
          />
        )}
        {status === 'gone' && (
          <ContactsStateZone
            icon={<KelvoLineIcon kind="ban" size={28} />}
            title="该 Agent 已注销"
            top={160}
          />
        )}
        {status === 'loaded' && agent && (
          <Archive controller={controller} agent={agent} isOwner={isOwner} pages={pages} />
        )}
      </ArriveFade>
    </ContactsNavScaffold>
  );
}

/** A page that is left, because the agent was deleted here, leaves the screen as it was. */
function useStatusWhileOpen(controller: AgentArchiveController): AgentArchiveStatus {
  const page = usePage();
  const entries = useValue(usePageStack().entries);
  const status = useValue(controller.status);
  const [shown, setShown] = useState(status);
  // Without a surrounding page there is no stack to leave, so the status is followed all the time.
  const isOpen = !page || entries.includes(page);
  // Setting state while rendering makes React render again before it shows the old status, and the
  // comparison ends the loop. Once the page has left the stack, `shown` keeps its last value: a
  // page left at `loaded` stays so when `gone` follows.
  if (isOpen && shown !== status) setShown(status);
  return shown;
}

function useArchive(agentId: string): AgentArchiveController {
  const client = useProvider(DataProviders.restClient);
  const auth = useProvider(DataProviders.authStore);
  const cache = useProvider(DataProviders.attachmentCache);
  const reads = useProvider(DataProviders.steadyReads);
  const social = useProvider(DataProviders.friendSocialRepository);
  const controller = useOwned(
    () =>
      new AgentArchiveController({
        agentId,
        viewerId: auth.value.memberId ?? '',
        client,
        // Only the wait matters here: the controller uses neither the result nor the error of the
        // download, and stops waiting after five seconds.
        warmPicture: (url) => cache.download(url, 'avatar.png'),
        reads,
      }),
  );
  useEffect(() => {
    // `load` turns its own failures into a status, so there is nothing to catch here.
    void controller.load();
    // The returned function is the effect's cleanup and ends the listening. News that comes before
    // the first friendship check is done is ignored by the controller.
    return social.changes.listen(() => void controller.onFriendChanged());
  }, [controller, social]);
  // The promise is handed to the hook rather than dropped, since `onNews` can fail with the
  // server's error.
  useNewsOf(agentId, () => controller.onNews());
  return controller;
}

/**
 * Mounted only with a loaded record. A visitor gets the head, the friend tile and the overview;
 * the settings and links below them are for the owner.
 */
function Archive({
  controller,
  agent,
  isOwner,
  pages,
}: {
  controller: AgentArchiveController;
  agent: AgentArchiveView;
  isOwner: boolean;
  pages: AgentPages;
}) {
  // Used to leave after the owner deletes the agent here. Once the page is off the stack,
  // `useStatusWhileOpen` holds the status, so the notice for a deleted agent does not replace the
  // content on its way out.
  const page = usePage();
  return (
    <>
      <ArchiveHead controller={controller} agent={agent} isOwner={isOwner} />
      <ArchiveFriendTile controller={controller} agent={agent} />
      <ArchiveOverview controller={controller} agent={agent} isOwner={isOwner} />
      {isOwner && (
        <>
          <ProjectManageSection controller={controller} agent={agent} />
          <ArchiveLinks controller={controller} agent={agent} pages={pages} />
          <AgentArchiveSections
            agent={agent}
            viewerId={controller.viewerId}
            pages={pages}
            onDeleted={() => page?.maybePop()}
          />
        </>
      )}
    </>
  );
}

/**
 * The outer element takes the press; the glass surface within is only its face.
 */
function EditButton({ onClick }: { onClick: () => void }) {
  return (
    <Pressable
      kind="chrome"
      foreground
      className={styles.edit}
      data-testid="agent-archive-edit"
      onClick={onClick}
    >
      <KelvoGlassSurface glassKind="regular" radius={22} className={styles.editFace}>
        编辑
      </KelvoGlassSurface>
    </Pressable>
  );
}

/*
 * Creates agents through the REST client and supplies the steps for finding an agent that a
 * creation may already have made. The ids in `known` go into `find`, which skips them, so an older
 * agent with the same name is not taken for the new one. The provider passes in the shared kept
 * calls and clears the instance at logout.
 */
import { type Provider, provider } from '../../core/providers';
import type { AgentArchiveView } from '../../protocol/agent_archive';
import type { KelvoRestClient } from '../api/kelvo_rest_client';
import * as DataProviders from '../data_providers';
import { keptEdits } from '../kept_edits';
import { type KeptCalls, MadeOnce } from '../made_once';
import type { MyAgents } from '../people/my_agents';

type AgentDraft = Parameters<KelvoRestClient['createAgent']>[0];

interface NewAgentsSetup {
  readonly client: Pick<KelvoRestClient, 'createAgent' | 'fetchMyAgentsPage' | 'getAgentArchive'>;
  readonly myAgents: Pick<MyAgents, 'page' | 'ids'>;
  readonly kept: KeptCalls;
}

/** Makes agents for the member. */
export class NewAgents extends MadeOnce<AgentDraft, AgentArchiveView, readonly string[]> {
  constructor({ client, myAgents, kept }: NewAgentsSetup) {
    super(kept, {
      kind: 'agent',
      make: (draft) => client.createAgent(draft),
      idOf: ({ id }) => id,
      // Falsy while `page` is unset, so a list not yet loaded differs from an empty one; the
      // spread makes a snapshot.
      known: () => myAgents.page && [...myAgents.ids],
      async find({ name, prompt, modelRef }, known) {
        const { agents } = await client.fetchMyAgentsPage({ limit: 200 });
        const namesakes = agents.filter(
          (agent) => agent.name === name && !known.includes(agent.id),
        );
        // Only unknown namesakes cost an archive request; one failed read fails the whole search.
        const found = await Promise.all(namesakes.map(({ id }) => client.getAgentArchive(id)));
        return found.filter(
          (agent) => agent.prompt === prompt && agent.model.modelRef === modelRef,
        );
      },
    });
  }
}

export const newAgents: Provider<NewAgents> = provider('newAgents', (ref) => {
  const agents = new NewAgents({
    client: ref.get(DataProviders.restClient),
    myAgents: ref.get(DataProviders.myAgents),
    kept: ref.get(keptEdits),
  });
  ref.get(DataProviders.projectNews).logouts.listen(() => agents.clear());
  return agents;
});

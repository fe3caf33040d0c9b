/*
 * Builds the controller of an agent's work from the app's providers and ties it to the view that
 * calls the hook.
 */
import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { WorkStatusController } from '../model/work_status_controller';
import type { WorkToWatch } from '../open';

/** Follows the agent's work for as long as the view is there. */
export function useWorkStatus({
  agentId,
  agentName,
  channelId,
  canStop,
}: WorkToWatch): WorkStatusController {
  const observer = useProvider(DataProviders.workObserver);
  const presence = useProvider(DataProviders.presenceRepository);
  const sessions = useProvider(DataProviders.chatSessionStore);
  const governor = useProvider(DataProviders.sessionGovernor);
  // The governor is passed on only with `canStop`; otherwise the controller is built without one.
  const work = useOwned(
    () =>
      new WorkStatusController({
        agentId,
        agentName,
        dmChannelId: channelId,
        observer,
        presence,
        sessions,
        governor: canStop ? governor : undefined,
      }),
  );
  // The function that `open` returns is the effect's cleanup, which React runs on unmount or
  // before opening another controller.
  useEffect(() => work.open(), [work]);
  return work;
}

import { ViewOnDemand } from '../../widgets/on_demand';

export interface ShareInHostProps {
  /** Opens the conversation that something is about to be sent to. */
  readonly land: (channelId: string) => void;
}

/** Apart from `open.ts`, because this is part of the first screen's script. */
export const shareInHost = new ViewOnDemand<ShareInHostProps>(async () => {
  const { ShareInHost } = await import('./share_in_host');
  return ShareInHost;
});

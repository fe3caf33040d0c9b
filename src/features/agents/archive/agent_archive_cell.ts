import type { ValueNotifier } from '../../../core/notifier';
import type { AgentArchiveView } from '../../../protocol/agent_archive';

/**
 * The open agent's record, empty until it is loaded. The archive page shares it with the pages that it leads to: what
 * they save shows there without another load.
 */
export type AgentArchiveCell = ValueNotifier<AgentArchiveView | undefined>;

import { ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';
import * as ChatListProviders from '../chat_list/chat_list_providers';
import { sidePane } from './side_pane';

export interface SearchPaneRequest {
  /** The chat to search in; everywhere when absent. */
  readonly channelId?: string;
}

const everywhere: SearchPaneRequest = {};

/**
 * Whether the search stands beside the conversation list on tablets, and where it searches.
 */
export class SearchPane {
  readonly request = new ValueNotifier<SearchPaneRequest | undefined>(undefined);
  /** What the member searches for, as the field over the conversations shows it; undefined while it is closed. */
  readonly query = new ValueNotifier<string | undefined>(undefined);

  openGlobal(): void {
    this.request.value = everywhere;
    this.query.value = '';
  }

  openScoped(channelId: string): void {
    this.request.value = { channelId };
    this.query.value = '';
  }

  close(): void {
    this.request.value = undefined;
    this.query.value = undefined;
  }
}

export const searchPane: Provider<SearchPane> = provider('searchPane', (ref) => {
  const search = new SearchPane();
  const side = ref.get(sidePane);
  const { selected } = ref.get(ChatListProviders.controller);
  // They share one place, where the last one opened is seen.
  for (const shown of [side.page, selected]) {
    ref.onDispose(shown.listen((next: unknown) => next && search.close()));
  }
  ref.onDispose(search.request.listen((request) => request && side.close()));
  return search;
});

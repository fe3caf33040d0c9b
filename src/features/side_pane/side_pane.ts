import type { ReactNode } from 'react';
import { ValueNotifier } from '../../core/notifier';
import { type Provider, provider } from '../../core/providers';
import * as ChatListProviders from '../chat_list/chat_list_providers';

/** What a tab has opened beside itself; another `serial` stands for a fresh page. */
export interface SidePage {
  /** Names it for the row that opened it: "me:theme". */
  readonly id: string;
  readonly serial: number;
  readonly build: () => ReactNode;
  /** Stands there again when the member folds a device and unfolds it. */
  readonly outlastsFolding: boolean;
}

/**
 * On a tablet, the place beside the tabs: a page that a tab opens there stands in front of the conversation until it
 * is closed or the member chooses a conversation. Phones push such pages over the tab.
 */
export class SidePane {
  readonly page = new ValueNotifier<SidePage | undefined>(undefined);
  #serial = 0;

  /** Resolves once another page, or none, stands there. */
  open(id: string, build: () => ReactNode, outlastsFolding = false): Promise<void> {
    this.#serial += 1;
    this.page.value = { id, build, outlastsFolding, serial: this.#serial };
    return new Promise((resolve) => {
      const stop = this.page.listen(() => {
        stop();
        resolve();
      });
    });
  }

  /** A phone's window has no such place. */
  fold(): void {
    if (!this.page.value?.outlastsFolding) this.close();
  }

  close(): void {
    this.page.value = undefined;
  }
}

export const sidePane: Provider<SidePane> = provider('sidePane', (ref) => {
  const pane = new SidePane();
  const { selected } = ref.get(ChatListProviders.controller);
  ref.onDispose(
    selected.listen((chat) => {
      if (chat) pane.close();
    }),
  );
  return pane;
});

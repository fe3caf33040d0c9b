import { useContext } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { modelSwitchCandidates } from '../../../data/models/model_providers';
import type { Message } from '../../../protocol/message';
import { DuoPaneBounds } from '../../../widgets/duo/duo_top_bar';
import { useModelPicker } from '../../models/open';
import { useChatPage } from '../chat_page_seam';
import type { ChatOfRows } from '../rows/message_views';
import { switchModel } from './model_switch';

/** Lets the member choose another model for the agent that sent the billing error. */
export function useModelSwitch(chat: ChatOfRows): (error: Message) => void {
  const page = useChatPage();
  const client = useProvider(DataProviders.restClient);
  const candidates = useProvider(modelSwitchCandidates);
  const pickModel = useModelPicker();
  // On a tablet the list of conversations stays in sight.
  const leftInset = useContext(DuoPaneBounds)?.left ?? 0;
  const isShown = useIsShown();
  return (error) => {
    const surroundings = { chat, page, client, candidates, pickModel, isShown, leftInset };
    // It tells the member of its failures itself.
    void switchModel(error, surroundings);
  };
}

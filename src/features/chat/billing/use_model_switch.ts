import { useContext, useEffect, useRef, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { modelSwitchCandidates } from '../../../data/models/model_providers';
import { useTapPlace } from '../../../motion/use_tap_place';
import type { Message } from '../../../protocol/message';
import { DuoPaneBounds } from '../../../widgets/duo/duo_top_bar';
import { type ModelPickerRequest, useModelPicker } from '../../models/open';
import { useChatPage } from '../chat_page_seam';
import type { ChatOfRows } from '../rows/message_views';
import { switchModel } from './model_switch';

interface ModelSwitch {
  /** The models are on their way. */
  readonly loading: boolean;
  start(error: Message): void;
}

/** Lets the member choose another model for the agent that sent the billing error. */
export function useModelSwitch(chat: ChatOfRows): ModelSwitch {
  const page = useChatPage();
  const client = useProvider(DataProviders.restClient);
  const candidates = useProvider(modelSwitchCandidates);
  const pickModel = useModelPicker();
  // On a tablet the list of conversations stays in sight.
  const leftInset = useContext(DuoPaneBounds)?.left ?? 0;
  const isShown = useIsShown();
  const noteTap = useTapPlace();
  const hasGoneOn = useHasGoneOn();
  const [loading, setLoading] = useState(false);
  const start = (error: Message) => {
    hasGoneOn.current = false;
    if (loading) return;
    const isInSight = noteTap();
    setLoading(true);
    const surroundings = {
      chat,
      page,
      client,
      candidates,
      pickModel: (request: ModelPickerRequest) => {
        setLoading(false);
        return pickModel(request);
      },
      isShown,
      isAwaited: () => isInSight() && !hasGoneOn.current,
      leftInset,
    };
    // It tells the member of its failures itself.
    void switchModel(error, surroundings).finally(() => setLoading(false));
  };
  return { loading, start };
}

/** Turns true when the member goes to a field or writes. */
function useHasGoneOn() {
  const hasGoneOn = useRef(false);
  useEffect(() => {
    const note = () => {
      hasGoneOn.current = true;
    };
    const ending = new AbortController();
    for (const type of ['focusin', 'input']) {
      document.addEventListener(type, note, { signal: ending.signal });
    }
    return () => ending.abort();
  }, []);
  return hasGoneOn;
}

import { useEffect, useState } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import type { Message } from '../../../protocol/message';
import { useChatPage } from '../chat_page_seam';
import { ChatAudioCard } from './chat_audio_card';
import { chatAudioDurations } from './chat_audio_durations';
import { chatAudioFocus } from './chat_audio_focus';
import { BrowserAudioPlayer } from './chat_audio_player';

/** Plays what came with the message, as long as the view is there; tells `failure` when it cannot. */
export function useAudioCard({ id, media }: Message, failure: string) {
  const page = useChatPage();
  const { url = '', name: fileName = '' } = media ?? {};
  const messages = useProvider(DataProviders.messageRepository);
  const setup = {
    cache: useProvider(DataProviders.attachmentCache),
    durations: useProvider(chatAudioDurations),
    focus: useProvider(chatAudioFocus),
    createPlayer: () => new BrowserAudioPlayer(),
  };
  // Of a message that is still on its way.
  const [file] = useState(() => messages.localFileOf(id));
  const card = useOwned(() => new ChatAudioCard({ ...setup, sound: { url, fileName }, file }));
  useEffect(() => card.show({ url, fileName }), [card, url, fileName]);
  const toggle = async () => {
    if (await card.toggle()) return;
    void setup.cache.lookAgain(url);
    page.hint(failure);
  };
  return { card, toggle: () => void toggle() };
}

/** How much of the sound has been played, from 0 to 1. */
export function progressOf({ position, duration }: ChatAudioCard): number {
  const whole = duration.value ?? 0;
  return whole > 0 ? Math.min(1, position.value / whole) : 0;
}

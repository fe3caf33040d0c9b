import { useValue } from '../../../core/use_value';
import { useBusyGrace } from '../../../motion/busy_grace';
import { ChatIcon } from '../../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { ChatAudioCard } from './chat_audio_card';

type Sign = 'play' | 'pause' | 'loading';

export function useAudioSign({ playing, loading }: ChatAudioCard): Sign {
  const isPlaying = useValue(playing);
  const isLoading = useBusyGrace(useValue(loading));
  if (isPlaying) return 'pause';
  return isLoading ? 'loading' : 'play';
}

/** What the round button of a sound shows. */
export function AudioSign({ sign }: { sign: Sign }) {
  return sign === 'loading' ? <KelvoSpinLoader size={16} /> : <ChatIcon kind={sign} size={14} />;
}

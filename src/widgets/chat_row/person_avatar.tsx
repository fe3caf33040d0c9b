import { glyphOf } from '../../core/glyph_util';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { accentOf } from './avatar_rules';
import { KelvoChatAvatar } from './chat_avatar';
import { ChatAvatarImage } from './chat_avatar_image';
import type { ChatPresenceDot } from './chat_row_vm';

export interface Person {
  readonly id: string;
  readonly name: string;
  readonly avatar?: string;
  readonly isAgent: boolean;
}

/** The avatar of a person or an agent. */
export function PersonAvatar({
  person: { id, name, avatar, isAgent },
  size,
  dot,
}: {
  person: Person;
  size: 20 | 40 | 48 | 72;
  dot?: ChatPresenceDot;
}) {
  const cache = useProvider(DataProviders.attachmentCache);
  return (
    <KelvoChatAvatar
      kind={isAgent ? 'agent' : 'human'}
      accent={accentOf(id, isAgent)}
      glyph={glyphOf(name) || '?'}
      image={avatar && <ChatAvatarImage cache={cache} avatar={avatar} />}
      size={size}
      dot={dot}
      dotSize={12}
      dotInset={-1}
    />
  );
}

import { useProvider } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import type { ChatPresenceDot } from '../../../widgets/chat_row/chat_row_vm';
import type { ChatDetailMemberCellVm } from '../model/chat_detail_vms';

type Face = Pick<ChatDetailMemberCellVm, 'isAgent' | 'accent' | 'glyph' | 'avatarUrl'>;

export function MemberAvatar({
  member: { isAgent, accent, glyph, avatarUrl },
  ...look
}: {
  member: Face;
  size: number;
  glyphSize: number;
  dot?: ChatPresenceDot;
  dotSize?: number;
  dotRing?: number;
  dotInset?: number;
  /** Sets `--ring-color`, that of what lies behind. */
  className?: string;
}) {
  const cache = useProvider(DataProviders.attachmentCache);
  return (
    <KelvoChatAvatar
      {...look}
      kind={isAgent ? 'agent' : 'human'}
      accent={accent}
      glyph={glyph}
      image={avatarUrl && <ChatAvatarImage cache={cache} avatar={avatarUrl} />}
    />
  );
}

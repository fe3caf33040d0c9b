/*
 * Turns a person, or a face already worked out, into the props of `KelvoChatAvatar`.
 * `PersonAvatar` derives accent and glyph from id and name, then hands over to `FaceAvatar`, which
 * adds the picture with the shared attachment cache.
 */
import { glyphOf } from '../../core/glyph_util';
import { useProvider } from '../../core/use_provider';
import * as DataProviders from '../../data/data_providers';
import { accentOf } from './avatar_rules';
import { type AvatarLook, KelvoChatAvatar } from './chat_avatar';
import { ChatAvatarImage } from './chat_avatar_image';
import type { ChatAccentColor } from './chat_row_vm';

export interface Person {
  readonly id: string;
  readonly name: string;
  readonly avatar?: string;
  readonly isAgent: boolean;
}

/** The avatar of a person or an agent. */
export function PersonAvatar({
  person: { id, name, avatar, isAgent },
  ...look
}: { person: Person } & AvatarLook) {
  // The accent hangs on the id, so a new name changes the glyph but not the colour. A name that
  // yields no glyph shows "?".
  const face = { isAgent, accent: accentOf(id, isAgent), glyph: glyphOf(name) || '?' };
  return <FaceAvatar face={{ ...face, avatarUrl: avatar }} {...look} />;
}

/** How somebody looks, as view models hold it. */
interface Face {
  readonly isAgent: boolean;
  readonly accent: ChatAccentColor;
  readonly glyph: string;
  readonly avatarUrl?: string;
}

/**
 * For callers that hold accent and glyph already. Without an `avatarUrl` no image is made.
 */
export function FaceAvatar({
  face: { isAgent, accent, glyph, avatarUrl },
  ...look
}: { face: Face } & AvatarLook) {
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

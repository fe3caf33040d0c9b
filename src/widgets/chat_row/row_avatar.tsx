/*
 * Maps a row's view model to `KelvoChatAvatar`, with measures fixed per size. The caller's
 * `picture` makes the single image and is also passed on for the mosaic; without it, no single
 * image is made.
 */
import { KelvoChatAvatar } from './chat_avatar';
import type { ChatRowVm } from './chat_row_vm';
import type { AvatarPicture } from './group_mosaic';

/**
 * The keys are the sizes that `RowAvatar` accepts, so a new size needs an entry here.
 */
const measures = {
  40: { size: 40, dotSize: 12, dotInset: -1 },
  48: { size: 48, dotSize: 14, dotInset: -1 },
} as const;

/** The avatar of a row's conversation. */
export function RowAvatar({
  vm,
  size,
  picture,
  className,
}: {
  vm: ChatRowVm;
  size: keyof typeof measures;
  picture?: AvatarPicture;
  className?: string;
}) {
  return (
    <KelvoChatAvatar
      {...measures[size]}
      kind={vm.avatarKind}
      accent={vm.accent}
      glyph={vm.glyph}
      dot={vm.dot}
      image={vm.avatar && picture?.(vm.avatar)}
      mosaic={vm.mosaic}
      picture={picture}
      className={className}
    />
  );
}

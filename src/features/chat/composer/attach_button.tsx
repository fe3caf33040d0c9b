/*
 * Lowers the keyboard, shows the attach sheet beside the button and hands the chosen source to the
 * parent. `open` lights the button and keeps a second tap out until the sheet has answered.
 */
import { useRef, useState } from 'react';
import * as KeyboardSettle from '../../../widgets/keyboard/keyboard_settle';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { useAttachSheet } from '../media/chat_attach_sheet';
import { IconButton } from './composer_buttons';

type ImageSource = 'gallery' | 'camera';

/** Offers what can go with a message. */
export function AttachButton({ onPick }: { onPick: (source: ImageSource) => void }) {
  const button = useRef<HTMLButtonElement>(null);
  const sheet = useAttachSheet();
  const { metrics } = useOverlayHost();
  const [open, setOpen] = useState(false);
  const offer = async () => {
    setOpen(true);
    await KeyboardSettle.down(metrics);
    const source = button.current && (await sheet.show(button.current));
    setOpen(false);
    // Without a choice there is no source, and after unmounting the ref is null, so a late answer
    // picks nothing.
    if (source && button.current) onPick(source);
  };
  return (
    <IconButton
      ref={button}
      icon="plus"
      label="附件"
      lit={open}
      onClick={() => {
        if (!open) void offer();
      }}
    />
  );
}

import { useRef, useState } from 'react';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import * as KeyboardSettle from '../../../widgets/keyboard_settle';
import { type KelvoOverlays, useOverlays } from '../../../widgets/overlays/kelvo_overlays';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { KelvoSheetItem } from '../../../widgets/overlays/sheet_item';
import { IconButton } from './composer_buttons';

type ImageSource = 'gallery' | 'camera';

/** Offers what can go with a message. */
export function AttachButton({ onPick }: { onPick: (source: ImageSource) => void }) {
  const button = useRef<HTMLButtonElement>(null);
  const overlays = useOverlays();
  const { metrics } = useOverlayHost();
  const [open, setOpen] = useState(false);
  const offer = async () => {
    if (!button.current) return;
    setOpen(true);
    const anchor = await KeyboardSettle.anchorOf(button.current, metrics);
    const source = anchor && (await askForSource(overlays, anchor));
    setOpen(false);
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

function askForSource(overlays: KelvoOverlays, anchor: DOMRect): Promise<ImageSource | undefined> {
  return overlays.showSheet<ImageSource>(
    (page) => (
      <>
        <KelvoSheetItem
          icon={<KelvoLineIcon kind="image" size={18} />}
          label="相册"
          onClick={() => page.pop('gallery')}
        />
        <KelvoSheetItem
          icon={<KelvoLineIcon kind="camera" size={18} />}
          label="拍照"
          onClick={() => page.pop('camera')}
        />
      </>
    ),
    { preferPopover: true, anchor },
  );
}

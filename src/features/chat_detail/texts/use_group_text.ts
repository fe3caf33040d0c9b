import { useEffect } from 'react';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { EditedText } from '../../../data/edited_text';
import { keptEdits } from '../../../data/kept_edits';
import type { ChatDetailController } from '../model/chat_detail_controller';

/** A text of the group in its field, which knows what others save meanwhile. */
export function useGroupText(
  { channelId, vm }: Pick<ChatDetailController, 'channelId' | 'vm'>,
  kind: 'name' | 'announcement',
): EditedText {
  const kept = useProvider(keptEdits);
  const edit = useOwned(() => new EditedText(`${channelId}.${kind}`, vm.value?.[kind] ?? '', kept));
  // Without a view model the chat is no longer the member's, and the page is on its way out.
  useEffect(() => vm.listen((now) => now && edit.follow(now[kind] ?? '')), [vm, kind, edit]);
  return edit;
}

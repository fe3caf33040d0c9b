/*
 * Leads the member through at most two questions, the kind of switch and then its target, and
 * hands the answer back without carrying it out. askKind goes by the labels in the chat's header,
 * and askSwitch shows the sheet for that kind. The key in the result, agentId or scope, tells the
 * caller which sort of answer it holds.
 */
import type { KelvoOverlays, SheetOptions } from '../../../widgets/overlays/kelvo_overlays';
import type { ChatAttachSheet } from '../media/chat_attach_sheet';
import type { ChatViewController } from '../model/chat_view_controller';
import { ChatDeviceTile, ChatSessionTile } from './chat_switch_views';
import { ChatDeviceSheetBody } from './device_sheet';
import { ChatProjectSheetBody } from './project_sheet';

/** Where the member wants to go: to the agent of another device, or to another session of the chat. */
export type SwitchChoice = { readonly agentId: string } | { readonly scope: string };

interface SwitchQuestion {
  readonly chat: ChatViewController;
  readonly overlays: KelvoOverlays;
  readonly menu: ChatAttachSheet;
  readonly sheet: SheetOptions & { readonly anchor: DOMRect };
  readonly isShown: () => boolean;
}

/** Offers the member's devices or the chat's sessions; where there are both, a menu asks first which. */
export async function askSwitch(question: SwitchQuestion): Promise<SwitchChoice | undefined> {
  const { chat, overlays, sheet, isShown } = question;
  const { channelId, peerId } = chat;
  const kind = await askKind(question);
  // The menu may have stood open for a while, and the chat can be out of sight by now; a sheet
  // would then open over something else.
  if (!kind || !isShown()) return undefined;
  return overlays.showSheet<SwitchChoice>(
    (page, popover) =>
      kind === 'device' ? (
        <ChatDeviceSheetBody
          channelId={channelId}
          popover={popover}
          onPick={(agentId) => page.pop({ agentId })}
        />
      ) : (
        <ChatProjectSheetBody
          channelId={channelId}
          peerName={peerId === undefined ? 'Agent' : chat.displayNameOf(peerId)}
          popover={popover}
          onPick={(scope) => page.pop({ scope })}
        />
      ),
    sheet,
  );
}

async function askKind({
  chat,
  menu,
  sheet: { anchor },
}: SwitchQuestion): Promise<'device' | 'session' | undefined> {
  // With no switch in the header both labels are undefined, and the result is undefined without a
  // question. One label alone settles the kind, so no menu opens.
  const { deviceLabel, sessionLabel, sessionKey } = chat.headerSwitch.value ?? {};
  if (deviceLabel === undefined) return sessionLabel === undefined ? undefined : 'session';
  if (sessionLabel === undefined) return 'device';
  // Without a key the tile falls back to the everyday look, while the label is still shown.
  const project = sessionKey === undefined ? undefined : { id: sessionKey, name: sessionLabel };
  return menu.showBelow(anchor, [
    { id: 'device', leading: <ChatDeviceTile />, label: '设备', detail: deviceLabel },
    {
      id: 'session',
      leading: <ChatSessionTile project={project} />,
      label: '会话',
      detail: sessionLabel,
    },
  ]);
}

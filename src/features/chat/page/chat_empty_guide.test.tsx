/*
 * Checks, in a rendered overlay app, when the guide of an empty chat appears and what a tap on a
 * suggestion hands over. `showGuide` builds a small chat object from the two fields that vary and
 * returns the screen with the spy behind `onPrompt`. One test takes an agent with a project, the
 * other takes chats for which nothing may be drawn.
 */
import { expect, test, vi } from 'vitest';
import { ChangeNotifier } from '../../../core/notifier';
import { override, ProviderContainer } from '../../../core/providers';
import { ContainerContext } from '../../../core/use_provider';
import * as DataProviders from '../../../data/data_providers';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { ChatEmptyGuide } from './chat_empty_guide';

async function showGuide(chat: { peerId?: string; sessionProjectName?: string }) {
  const onPrompt = vi.fn();
  // One notifier that never fires serves as both listenables, since a rendered chat does not
  // change here.
  const quiet = new ChangeNotifier();
  const { screen } = await showOverlayApp(
    <ContainerContext
      value={new ProviderContainer([override(DataProviders.authBootstrap, undefined)])}
    >
      <ChatEmptyGuide
        chat={{
          header: quiet,
          headerSwitch: quiet,
          peerId: chat.peerId,
          peerIsAgent: chat.peerId?.startsWith('agent_') ?? false,
          sessionProjectName: chat.sessionProjectName,
          displayNameOf: () => '阿启',
          avatarUrlOf: () => undefined,
        }}
        onPrompt={onPrompt}
      />
    </ContainerContext>,
  );
  return { screen, onPrompt };
}

test('an agent that was never talked with suggests how to begin', async () => {
  const { screen, onPrompt } = await showGuide({
    peerId: 'agent_aqi',
    sessionProjectName: '会员中心改版',
  });
  await expect.element(screen.getByText('新会话 · 会员中心改版')).toBeVisible();
  await screen.getByRole('button', { name: '帮我整理一份今天要做的事项清单' }).click();
  expect(onPrompt.mock.calls).toEqual([['帮我整理一份今天要做的事项清单']]);
});

// Without a peer, or with an id that lacks `agent_`, `agentId` is undefined and the guide returns
// null, although `displayNameOf` would have a name to give.
test.each([{}, { peerId: 'usr_lin' }])('%o has no guide', async (chat) => {
  const { screen } = await showGuide(chat);
  expect(screen.getByRole('button').elements()).toHaveLength(0);
  expect(screen.getByText('阿启').elements()).toHaveLength(0);
});

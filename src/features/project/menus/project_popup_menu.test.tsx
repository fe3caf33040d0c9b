/*
 * Opens a menu of thirty items from a button and picks the last, whose value must come out of the
 * promise that the opener got. The click can succeed only if that item can be brought into view.
 */
import { expect, test, vi } from 'vitest';
import { showOverlayApp } from '../../../widgets/overlays/overlay_test_app';
import { useProjectPopupMenu } from './project_popup_menu';

test('a menu that is higher than the screen can be scrolled to its last item', async () => {
  const chosen = vi.fn();
  const items = Array.from({ length: 30 }, (_, value) => ({ value, label: `第 ${value} 项` }));
  function Opener() {
    const openMenu = useProjectPopupMenu();
    return (
      <button
        type="button"
        onClick={({ currentTarget }) =>
          void openMenu(currentTarget, { label: '状态', items, current: 0 }).then(chosen)
        }
      >
        打开
      </button>
    );
  }
  const { screen } = await showOverlayApp(<Opener />);
  await screen.getByText('打开').click();
  await screen.getByText('第 29 项').click();
  // Polled because the promise settles some time after the click. The nested array also demands
  // exactly one call.
  await expect.poll(() => chosen.mock.calls).toEqual([[29]]);
});

/*
 * Raises toasts from four buttons through the overlay's `useToast`: a plain success, a failure,
 * one with an action, and a long one placed higher. Running the action raises a second toast.
 */
import { useToast } from '../../widgets/overlays/overlay_context';
import type { GallerySection } from '../section';

/**
 * Holds no state of its own. The long text is 7 characters repeated 12 times, 84 in all.
 */
function Demo() {
  const toast = useToast();
  return (
    <div style={{ display: 'grid', gap: 12, padding: 16 }}>
      <button type="button" onClick={() => toast.show('ok', '已保存')}>
        success
      </button>
      <button
        type="button"
        onClick={() => toast.show('alert', '没能保存，请检查网络后重试', { failed: true })}
      >
        failure
      </button>
      <button
        type="button"
        onClick={() =>
          toast.show('check', '已忽略', {
            action: { label: '撤销', run: () => toast.show('ok', '已恢复') },
          })
        }
      >
        action; a plain one waits for it to go
      </button>
      <button
        type="button"
        onClick={() => toast.show('ok', '很长的一句话，'.repeat(12), { bottom: 300 })}
      >
        long, 300 above the edge
      </button>
    </div>
  );
}

export default { title: 'Toasts', Demo } satisfies GallerySection;

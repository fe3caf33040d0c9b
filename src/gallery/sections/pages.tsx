/*
 * Tries out page transitions by letting a page open copies of itself. Every route builds a Sheet,
 * which contains the Demo again, so the stack can be grown, replaced and unwound from any depth.
 */
import * as MotionRoutes from '../../motion/pages/motion_routes';
import { usePage, usePageStack } from '../../motion/pages/page_context';
import type { GallerySection } from '../section';

/**
 * Outside a pushed page there may be no page: the heading then reads one and the pop button does
 * nothing.
 */
function Demo() {
  const page = usePage();
  const stack = usePageStack();
  return (
    <div style={{ display: 'grid', gap: 12, padding: 16 }}>
      <h1>Page {page ? page.id : 'one'}</h1>
      <button type="button" onClick={() => void stack.push(MotionRoutes.push(() => <Sheet />))}>
        push
      </button>
      <button type="button" onClick={() => void stack.push(MotionRoutes.fade(() => <Sheet />))}>
        fade
      </button>
      <button
        type="button"
        onClick={() => void stack.push(MotionRoutes.modalPage(() => <Sheet />))}
      >
        modalPage
      </button>
      <button type="button" onClick={() => void stack.replace(MotionRoutes.push(() => <Sheet />))}>
        replace
      </button>
      <button type="button" onClick={() => page?.pop()}>
        pop
      </button>
      <button type="button" onClick={() => stack.popAll()}>
        popAll
      </button>
    </div>
  );
}

/**
 * The nesting ends by itself, since Demo creates the next Sheet only inside a route's builder and
 * not while rendering.
 */
function Sheet() {
  return (
    <div style={{ height: '100%', background: 'var(--background)' }}>
      <Demo />
    </div>
  );
}

export default { title: 'Pages', Demo } satisfies GallerySection;

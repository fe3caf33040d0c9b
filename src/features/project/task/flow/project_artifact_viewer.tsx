/*
 * Shows pictures side by side over the whole screen and lets the user page through them, pull one
 * away or hide the bar. An `ArtifactPager` is the shared state: touches go into it, its `index`
 * decides which pictures are mounted, and its `place` moves the row without a render. The picture
 * that is shown lends the pager its hand. Escape, the close button and a dismissed picture all end
 * in `page.pop()`.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { useOwned } from '../../../../core/use_owned';
import { useValue } from '../../../../core/use_value';
import { useMotionReduce } from '../../../../motion/motion_scope';
import type { PageEntry } from '../../../../motion/pages/page_stack';
import { useEscape } from '../../../../motion/pages/use_escape';
import { MessageMedia } from '../../../../protocol/message';
import type { ProjectArtifactImage } from '../../../../protocol/project_artifact';
import { useDuoTopBar } from '../../../../widgets/duo/duo_top_bar';
import { DuoTopBarMotion } from '../../../../widgets/duo/duo_top_bar_motion';
import { ChatIcon } from '../../../../widgets/icons/chat_icon';
import { GlassButton } from '../../../../widgets/viewer/chat_viewer_buttons';
import { useViewerLook } from '../../../../widgets/viewer/chat_viewer_look';
import { ChatViewerPicture, useViewerHand } from '../../../../widgets/viewer/chat_viewer_picture';
import { watchViewerTouches } from '../../../../widgets/viewer/chat_viewer_touches';
import { useDarkBars } from '../../../../widgets/viewer/use_dark_bars';
import { ArtifactPager } from './artifact_pager';
import styles from './project_artifact_viewer.module.css';

export interface PicturesToOpen {
  readonly name: string;
  /** At least one. */
  readonly images: readonly ProjectArtifactImage[];
}

/** The pictures of an artifact over the whole screen, one beside the other; see `openArtifactViewer`. */
export function ProjectArtifactViewer({
  page,
  name,
  images,
}: PicturesToOpen & { page: PageEntry<void> }) {
  useDarkBars();
  const root = useRef<HTMLDivElement>(null);
  const touched = useRef<HTMLDivElement>(null);
  const row = useRef<HTMLDivElement>(null);
  useEscape(root, () => page.pop());
  const pager = useOwned(() => new ArtifactPager(images.length));
  // Only places less than 2 away from it are mounted: at index 3 these are 2, 3 and 4. The
  // neighbours are thus ready when the row moves, and a long list does not load at once.
  const index = useValue(pager.index);
  const [isBarHidden, setIsBarHidden] = useState(false);
  // The watcher's return value is the cleanup. The toggle works from the former state, so the
  // listener need not be renewed when the bar changes.
  useLayoutEffect(() => {
    if (!touched.current) return;
    return watchViewerTouches(touched.current, pager, () => setIsBarHidden((hidden) => !hidden));
  }, [pager]);
  useRowPlace(pager, row);
  return (
    <div ref={root} className={styles.viewer}>
      <div className={styles.backdrop} />
      <div ref={touched} className={styles.touched} data-testid="artifact-viewer-strip">
        <div ref={row} className={styles.row}>
          {images.map(
            (image, i) =>
              Math.abs(i - index) < 2 && (
                <Picture
                  // biome-ignore lint/suspicious/noArrayIndexKey: a picture is its place, and may come twice
                  key={i}
                  place={i}
                  name={name}
                  image={image}
                  viewer={i === index ? root : undefined}
                  pager={pager}
                  onDismiss={() => page.pop()}
                />
              ),
          )}
        </div>
      </div>
      <Bar
        title={`${name} · ${index + 1} / ${images.length}`}
        hidden={isBarHidden}
        onClose={() => page.pop()}
      />
    </div>
  );
}

/**
 * Feeds the pager the user's wish for less motion and writes its place straight to the row's
 * style, so a moving finger does not render the pictures again.
 */
function useRowPlace(pager: ArtifactPager, row: RefObject<HTMLElement | null>): void {
  const reduce = useMotionReduce();
  useLayoutEffect(() => {
    pager.glides = !reduce;
  }, [pager, reduce]);
  useLayoutEffect(
    () =>
      pager.place.listen((place) => {
        // The place may be a fraction: 1.5 gives -150%, halfway between the second and third
        // pictures. A picture sits at `left: 100 * place %`, so at place 2 its 200% and the row's
        // -200% cancel out.
        if (row.current) row.current.style.translate = `${-100 * place}%`;
      }),
    [pager, row],
  );
}

function Picture({
  place,
  name,
  image: { url, width, height },
  viewer,
  pager,
  onDismiss,
}: {
  place: number;
  name: string;
  image: ProjectArtifactImage;
  /** For the one that is shown, which takes the viewer's backdrop along when it is pulled away. */
  viewer: RefObject<HTMLElement | null> | undefined;
  pager: ArtifactPager;
  onDismiss: () => void;
}) {
  const own = useRef<HTMLDivElement>(null);
  const moved = useRef<HTMLDivElement>(null);
  const hand = useViewerHand(onDismiss);
  // The parent passes `viewer` to one picture only, so its presence also tells which one is shown.
  const isShown = viewer !== undefined;
  // There is no cleanup: when the index changes, the newly shown picture overwrites the hand of
  // the one before. Without this the pager would keep working with a picture that is no longer in
  // view.
  useLayoutEffect(() => {
    if (isShown) pager.picture = hand;
  }, [pager, hand, isShown]);
  // A neighbour uses its own element as the root, so its look does not touch the backdrop that
  // belongs to the shown picture.
  useViewerLook(undefined, hand, { root: viewer ?? own, moved }, undefined);
  const media = MessageMedia.of({ url, name, w: width, h: height });
  return (
    <div
      ref={own}
      className={styles.picture}
      style={{ left: `${100 * place}%` }}
      data-testid={`artifact-viewer-page-${place}`}
    >
      <ChatViewerPicture picture={{ media }} hand={hand} moved={moved} />
    </div>
  );
}

/**
 * While hidden the bar stays mounted but `inert`, so its close button takes neither clicks nor
 * focus.
 */
function Bar({ title, hidden, onClose }: { title: string; hidden: boolean; onClose: () => void }) {
  const bar = useDuoTopBar({ barHeight: 44, minTitleWidth: 72, leadPad: 60, normalRightPad: 52 });
  const reduce = useMotionReduce();
  return (
    <div
      className={styles.barFade}
      data-testid="artifact-viewer-bar"
      data-still={reduce || undefined}
      inert={hidden}
    >
      <DuoTopBarMotion layout={bar}>
        <div className={styles.bar}>
          <GlassButton label="关闭" testId="artifact-viewer-close" onClick={onClose}>
            <ChatIcon kind="close" size={20} />
          </GlassButton>
          <h1 data-testid="artifact-viewer-title">{title}</h1>
        </div>
      </DuoTopBarMotion>
    </div>
  );
}

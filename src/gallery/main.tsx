/*
 * Gathers the default exports of the section files and mounts the gallery with them.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../widgets/theme.css';
import { BackHistory } from '../motion/pages/back_history';
import { Gallery } from './gallery';
import type { GallerySection } from './section';

/**
 * Eager, so the sections are there at once, without a promise.
 */
const files = import.meta.glob<GallerySection>('./sections/*.tsx', {
  eager: true,
  import: 'default',
});
/**
 * Keyed by title: of two sections with the same title only the later remains.
 */
const sections = new Map(Object.values(files).map((section) => [section.title, section]));

const place = document.getElementById('gallery');
if (place) {
  createRoot(place).render(
    <StrictMode>
      <Gallery sections={sections} back={new BackHistory(window)} />
    </StrictMode>,
  );
}

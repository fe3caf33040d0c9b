import type { ComponentType } from 'react';

/**
 * What a file in `sections/` exports by default: one area's widgets in all their states. The gallery finds
 * the file by itself.
 */
export interface GallerySection {
  readonly title: string;
  readonly Demo: ComponentType;
}

/*
 * Holds one path string per icon, so that a single path element draws it whole; computed circles
 * and boxes are joined with handwritten strokes.
 */
import { box, circle } from './path_data';

/**
 * Shared by `org` and `orgFull`; more can be appended because the addition starts with an absolute
 * move.
 */
const building = 'M6 22V4a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v18zM10 6h4M10 10h4M10 14h4M10 18h4';

/** Heavier, hand-tuned drawings for rows and tiles of people. */
export const listIconPaths = {
  users: `M16 21v-2a4 4 0 0 0-4-4H6a4 4 0 0 0-4 4v2${circle(9, 7, 4)}M22 21v-2a4 4 0 0 0-3-3.87M16 3.13a4 4 0 0 1 0 7.75`,
  bellOff:
    'M6.4 8.5a6 6 0 0 1 11.2 2c0 3.2.7 5.2 1.4 6.5M17.3 17.5H3s3-2 3-9c0-.5.1-1 .2-1.5M10.3 21a1.94 1.94 0 0 0 3.4 0M3 3l18 18',
  monitor: `${box(2, 3, 22, 17, 2)}M8 21h8M12 17v4`,
  search: `${circle(11, 11, 8)}M21 21l-4.3-4.3`,
  org: building,
  orgFull: `${building}M6 12H4a2 2 0 0 0-2 2v6a2 2 0 0 0 2 2h2M18 9h2a2 2 0 0 1 2 2v9a2 2 0 0 1-2 2h-2`,
  userPlus: `M2 21a8 8 0 0 1 13.29-6${circle(10, 8, 5)}M19 16v6M22 19h-6`,
} as const;

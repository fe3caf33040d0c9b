import { useId } from 'react';
import { BrandGradient } from './brand_gradient';
import styles from './mark_figures.module.css';

const eyes = [31, 52];
const lenses = [30.5, 52.5];
/** The squares of the glint: a checker of four columns and three rows. */
const glint = [1, 3, 4, 6, 9, 11].map((cell) => ({ x: cell % 4, y: Math.floor(cell / 4) }));

/**
 * The two figures of the brand: a person with dark glasses, and an agent whom the person's arm reaches. They stand
 * as they do at rest; the custom properties of an intro on any element around them move their parts.
 */
export function MarkFigures() {
  const id = useId();
  const fill = (name: string) => `url(#${id}${name})`;
  return (
    <>
      <defs>
        <BrandGradient id={`${id}person`} tone="warm" center={[41.5, 45.5]} radius={37.5} />
        <BrandGradient id={`${id}agent`} tone="cool" center={[72, 61]} radius={19} />
        <clipPath id={`${id}wedge`}>
          <path className={styles.wedge} d="M22 40a44 44 0 0 1 88 0z" />
        </clipPath>
      </defs>

      <g className={styles.person}>
        <circle cx="41.5" cy="45.5" r="37.5" fill={fill('person')} />
        <g className={styles.personEyes}>
          {eyes.map((x) => (
            <rect key={x} x={x - 3} y="28" width="6" height="11" rx="3" fill="#ffffff" />
          ))}
        </g>
        <g className={styles.glasses}>
          <rect x="7" y="22.5" width="69" height="4.5" rx="2.25" fill="#111111" />
          {lenses.map((x) => (
            <g key={x} transform={`translate(${x - 9.5} 25)`}>
              <path d="M0 0h19v7a8 8 0 0 1-8 8H8a8 8 0 0 1-8-8z" fill="#111111" />
              {glint.map((cell) => (
                <rect
                  key={`${cell.x} ${cell.y}`}
                  x={3 + 2 * cell.x}
                  y={3 + 2 * cell.y}
                  width="2"
                  height="2"
                  fill="#ffffff"
                />
              ))}
            </g>
          ))}
        </g>
      </g>

      <g className={styles.agent}>
        <rect x="53" y="42" width="38" height="38" rx="11" fill={fill('agent')} />
        <g className={styles.agentEyes}>
          {[65.5, 78.5].map((x) => (
            <rect key={x} x={x - 2.25} y="56.5" width="4.5" height="9" rx="2.25" fill="#ffffff" />
          ))}
        </g>
      </g>

      <g clipPath={fill('wedge')}>
        <path
          className={styles.arm}
          d="M66 30C74 25 90 27 94.4 40.2A6.2 6.2 0 0 1 82.9 44.8C81.8 42.6 80 42 77 42H66z"
          fill={fill('person')}
        />
      </g>
    </>
  );
}

/*
 * Lists the custom properties found in the theme's raw text, each with a swatch painted through
 * `var()`.
 */
import theme from '../../widgets/theme.css?raw';
import { Group } from '../group';
import styles from './colours.module.css';

/**
 * Matches declarations indented by exactly two spaces, so deeper ones are passed over; `  --card:
 * …` yields 'card'. Names become React keys, so each should match once.
 */
const tokens = [...theme.matchAll(/^ {2}--([\w-]+):/gm)].map(([, name]) => name);

function Demo() {
  return (
    <Group title="As theme.css names them">
      {tokens.map((name) => (
        <figure key={name} className={styles.token}>
          <div className={styles.swatch} style={{ backgroundColor: `var(--${name})` }} />
          <figcaption>{name}</figcaption>
        </figure>
      ))}
    </Group>
  );
}

export default { title: 'Colours', Demo };

import styles from './stop_glyph.module.css';

/** The filled square that means stop, in the text's colour. */
export function StopGlyph({ size }: { size: number }) {
  return (
    <span
      className={styles.glyph}
      style={{ width: size, height: size, borderRadius: (size * 5) / 24 }}
    />
  );
}

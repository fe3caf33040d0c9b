/*
 * Plays a sample answer into the markdown view as if it were still arriving, with a finished
 * message below it. A timer raises a single length, and both the visible text and the streaming
 * flag are derived from it, so the two can't disagree. The buttons only move that length, to zero
 * or to the end, and the timer starts or stops as a result.
 */
import { useEffect, useState } from 'react';
import { KelvoMarkdownMention } from '../../widgets/markdown/kelvo_markdown_mention';
import { KelvoMarkdownView } from '../../widgets/markdown/kelvo_markdown_view';
import { sampleAnswer } from '../../widgets/markdown/sample_answer';
import type { GallerySection } from '../section';
import styles from './markdown.module.css';

/**
 * Built once at module load, so renders share one instance. The map key carries the @ sign while
 * the list of names doesn't, and only the first name has a handler.
 */
const mention = new KelvoMarkdownMention(
  ['小林', '小林 2'],
  new Map([['@小林', () => console.debug('[gallery] mention')]]),
  styles.mention ?? '',
);

function Demo() {
  const [speed, setSpeed] = useState(80);
  const [length, setLength] = useState(0);
  const streaming = length < sampleAnswer.length;
  useEffect(() => {
    if (!streaming) return;
    // Twenty ticks a second: at a speed of 80, each adds ceil(80 / 20) = 4 characters, and a speed
    // of 0 adds none. The last tick may overshoot the end, which slice tolerates. Updating from
    // the previous length keeps length out of the dependencies, so the timer isn't rebuilt on
    // every tick.
    const timer = setInterval(() => setLength((now) => now + Math.ceil(speed / 20)), 50);
    return () => clearInterval(timer);
  }, [speed, streaming]);

  return (
    <div className={styles.section}>
      <div className={styles.controls}>
        <label>
          {speed} characters a second
          <input
            type="range"
            min={0}
            max={2000}
            step={20}
            value={speed}
            onChange={(event) => setSpeed(event.target.valueAsNumber)}
          />
        </label>
        <button type="button" onClick={() => setLength(0)}>
          Again
        </button>
        <button type="button" onClick={() => setLength(sampleAnswer.length)}>
          Finish
        </button>
      </div>
      <div className={styles.bubble} data-testid="answer">
        <KelvoMarkdownView
          messageId="gallery-answer"
          text={sampleAnswer.slice(0, length)}
          streaming={streaming}
          trailInline={streaming && <span className={styles.cursor} />}
          trailGap={!streaming && <time className={styles.time}>18:02</time>}
        />
        {!streaming && <time className={styles.time}>18:02</time>}
      </div>
      <div className={`${styles.bubble} ${styles.own}`}>
        <KelvoMarkdownView
          messageId="gallery-message"
          text={'@小林 帮我看下 `build.log`，\n    第二行缩进 & 反斜杠 \\n 都要**保留**'}
          kind="message"
          mention={mention}
          trailGap={<time className={styles.time}>18:03</time>}
        />
        <time className={styles.time}>18:03</time>
      </div>
    </div>
  );
}

export default { title: 'Markdown', Demo } satisfies GallerySection;

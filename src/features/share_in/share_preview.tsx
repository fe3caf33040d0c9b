import type { ShareEntry } from '../../data/share_in/share_item_rule';
import * as ShareItemRule from '../../data/share_in/share_item_rule';
import { ChatIcon } from '../../widgets/icons/chat_icon';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { ChatFileTile } from '../chat/media/chat_file_tile';
import styles from './share_preview.module.css';
import { ShareThumb } from './share_thumb';

/** What is about to be sent, and why some of it will not be. */
export function SharePreview({
  entries,
  quoteLines,
}: {
  entries: readonly ShareEntry[];
  quoteLines: number;
}) {
  return (
    <div className={styles.preview}>
      <Content entries={entries} quoteLines={quoteLines} />
      {ShareItemRule.reasonsOf(entries).map((reason) => (
        <ShareReasonLine key={reason} text={reason} />
      ))}
    </div>
  );
}

export function ShareReasonLine({ text }: { text: string }) {
  return (
    <p className={styles.reason}>
      <KelvoLineIcon kind="alert" size={14} />
      <span>{text}</span>
    </p>
  );
}

function Content({ entries, quoteLines }: Parameters<typeof SharePreview>[0]) {
  const [only] = entries.length === 1 ? entries : [];
  if (only?.kind === 'text') {
    return (
      <div className={styles.card} data-testid="share-quote">
        <span className={styles.quote} style={{ WebkitLineClamp: quoteLines }}>
          {only.text}
        </span>
      </div>
    );
  }
  if (only?.kind === 'link') return <LinkCard link={only.text} />;
  if (only?.kind === 'file' && !only.block) return <FileCard entry={only} />;
  return (
    <>
      <div className={styles.strip} data-testid="share-strip">
        {entries.map((entry) => (
          <ShareThumb key={entry.at} entry={entry} size={64} />
        ))}
      </div>
      <p className={styles.summary} data-testid="share-summary">
        {ShareItemRule.summaryOf(entries)}
      </p>
    </>
  );
}

function LinkCard({ link }: { link: string }) {
  return (
    <div className={styles.card} data-testid="share-link">
      <span className={styles.globe}>
        <ChatIcon kind="globe" size={22} />
      </span>
      <span className={styles.words}>
        <span className={styles.host}>{ShareItemRule.hostOf(link)}</span>
        <span className={styles.address}>{link}</span>
      </span>
    </div>
  );
}

function FileCard({ entry: { mime, name, size } }: { entry: ShareEntry }) {
  return (
    <div className={styles.fileCard} data-testid="share-file-card">
      <ChatFileTile mime={mime} fileName={name} />
      <span className={styles.words}>
        <span className={styles.fileName}>{name}</span>
        <span className={styles.size}>{ShareItemRule.sizeLabel(size)}</span>
      </span>
    </div>
  );
}

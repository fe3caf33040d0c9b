/*
 * Draws the parsed nodes of one block as React elements, calling itself for nested nodes. Strings
 * are put out as they are, and an element is drawn by its tag. Two contexts reach down through the
 * nesting: one carries the mentions of the message, the other tells a picture that it stands
 * inside a link. Addresses of links and pictures first go through `outsideAddress`, and what it
 * refuses is left as text that leads nowhere.
 */
import { createContext, type ReactNode, useContext } from 'react';
import { useProvider } from '../../core/use_provider';
import { defaultApiServer } from '../../data/api/api_server';
import * as DataProviders from '../../data/data_providers';
import { deriveCacheKey } from '../../data/media/attachment_key';
import { useImageSrc } from '../../data/media/use_attachment';
import { useImageFailure } from '../../data/media/use_image_failure';
import { inOrder } from './in_order';
import styles from './inline_content.module.css';
import type { KelvoMarkdownMention } from './kelvo_markdown_mention';
import { type MarkdownElement, type MarkdownNode, textOf } from './markdown_node';
import { outsideAddress } from './outside_address';

/**
 * Without a provider mentions are still shown, but as plain spans that cannot be tapped.
 */
export const MentionContext = createContext<KelvoMarkdownMention | undefined>(undefined);
/**
 * HTML allows no link inside another, so a picture in a link must not make one of its own.
 */
const InLinkContext = createContext(false);

/** The text of one block. */
export function InlineContent({ nodes }: { nodes: readonly MarkdownNode[] }) {
  return inOrder(nodes, (node) =>
    typeof node === 'string' ? node : <InlineElement node={node} />,
  );
}

function InlineElement({ node }: { node: MarkdownElement }) {
  // Only an element description so far; the cases that do not use it never render it.
  const content = <InlineContent nodes={node.children} />;
  switch (node.tag) {
    case 'strong':
      return <strong className={styles.strong}>{content}</strong>;
    case 'code':
      return <code className={styles.code}>{content}</code>;
    case 'sup':
      return <sup className={styles.note}>{content}</sup>;
    case 'em':
    case 'del':
    case 'br':
      // React throws when a void element such as `br` is given children, even empty content.
      return <node.tag>{node.children.length > 0 ? content : undefined}</node.tag>;
    case 'a':
      // A refused address gives no `href`, so the words stay readable but cannot be followed.
      return (
        <a
          className={styles.link}
          href={outsideAddress(node.attributes.href ?? '')}
          target="_blank"
          rel="noopener"
        >
          <InLinkContext value>{content}</InLinkContext>
        </a>
      );
    case 'img':
      return <Picture address={node.attributes.src ?? ''} alt={node.attributes.alt ?? ''} />;
    case 'kelvo-mention':
      return <Mention token={textOf(node)} />;
    case 'word':
      return <BreakableWord parts={node.children} />;
    // A tag unknown here loses its look but not its text.
    default:
      return content;
  }
}

function Picture({ address, alt }: { address: string; alt: string }) {
  const source = outsideAddress(address);
  // Refused addresses and others such as `mailto:` end here as their description. What passes is
  // absolute, so `new URL` can read it.
  if (!source?.startsWith('http')) return alt;
  const { origin, host } = new URL(source);
  const isOwn = origin === new URL(defaultApiServer()).origin;
  // What stands in for the picture: the bare description for our own server, a link that names the
  // host for any other.
  const words = isOwn ? alt : <ForeignPicture address={source} host={host} alt={alt} />;
  // Our server names some of its files with another host.
  if (!isOwn && deriveCacheKey(source) === undefined) return words;
  // Reached by pictures of our own origin and by those of another host that have a cache key.
  // Should one of the latter fail, its link is still there.
  return <OwnPicture address={source} alt={alt} instead={words} />;
}

interface OwnPictureProps {
  address: string;
  alt: string;
  /** Stands there while the picture cannot be shown. */
  instead: ReactNode;
}

/** A picture that the app's own server has. */
function OwnPicture({ address, alt, instead }: OwnPictureProps) {
  const cache = useProvider(DataProviders.attachmentCache);
  const source = useImageSrc(cache, address);
  const { hasFailed, noteFailure } = useImageFailure(cache, address, source);
  // Covers both the wait for the source and a failure, which `onError` reports when the browser
  // cannot show what it got.
  if (!source || hasFailed) return instead;
  return (
    <img
      className={styles.picture}
      src={source}
      alt={alt}
      loading="lazy"
      decoding="async"
      onError={noteFailure}
    />
  );
}

/**
 * A picture of another server, which opens outside the app. It never loads by itself: whoever gets an agent to write
 * its address could send themselves what the agent knows.
 */
function ForeignPicture({ address, host, alt }: { address: string; host: string; alt: string }) {
  // Without a description, a picture from other.example reads 图片（other.example）.
  const words = `${alt || '图片'}（${host}）`;
  if (useContext(InLinkContext)) return words;
  return (
    <a className={styles.link} href={address} target="_blank" rel="noopener noreferrer">
      {words}
    </a>
  );
}

/** Breaks between its parts only once it is marked as too wide. */
function BreakableWord({ parts }: { parts: readonly MarkdownNode[] }) {
  // A break is possible before each part but the first, so three parts have two. `wbr` adds no
  // character to copied text.
  return (
    <span className={styles.word} data-word="">
      {inOrder(parts, (part, index) => (
        <>
          {index > 0 && <wbr />}
          {part}
        </>
      ))}
    </span>
  );
}

function Mention({ token }: { token: string }) {
  const mention = useContext(MentionContext);
  // The token includes its "@", so the keys of `taps` must have it as well.
  const tap = mention?.taps.get(token);
  if (!tap) return <span className={mention?.className}>{token}</span>;
  return (
    <button
      type="button"
      className={`${styles.mention} ${mention?.className}`}
      onClick={(event) => tap({ x: event.clientX, y: event.clientY })}
    >
      {token}
    </button>
  );
}

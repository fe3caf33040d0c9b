import { everyoneId } from '../../../data/messages/mention_rule';
import { InlineContent, MentionContext } from '../../../widgets/markdown/inline_content';
import {
  KelvoMarkdownMention,
  type MentionTap,
} from '../../../widgets/markdown/kelvo_markdown_mention';
import { element, type MarkdownNode } from '../../../widgets/markdown/markdown_node';
import type { ChatMessageVm } from '../model/chat_item_vms';
import styles from './message_words.module.css';

/** How the names in a message look, and what a tap on one does; undefined when it mentions nobody. */
export function mentionsOf(
  { mentionNames, mentionIds, senderKind }: ChatMessageVm,
  onTap: (userId: string, place: Parameters<MentionTap>[0]) => void,
): KelvoMarkdownMention | undefined {
  if (mentionNames.length === 0) return undefined;
  const taps = new Map<string, MentionTap>();
  // Without an id for each name nobody knows whose profile to open.
  const ids = mentionIds.length === mentionNames.length ? mentionIds : [];
  ids.forEach((userId, index) => {
    const token = `@${mentionNames[index]}`;
    if (userId === everyoneId || taps.has(token)) return;
    taps.set(token, (place) => onTap(userId, place));
  });
  const look = senderKind === 'me' ? styles.ownMention : styles.mention;
  return new KelvoMarkdownMention(mentionNames, taps, look ?? '');
}

/** A text without markup, its mentions standing out. */
export function MentionedText({ text, mention }: { text: string; mention: KelvoMarkdownMention }) {
  return (
    <MentionContext value={mention}>
      <InlineContent nodes={splitAtMentions(text, mention)} />
    </MentionContext>
  );
}

function splitAtMentions(text: string, { pattern }: KelvoMarkdownMention): readonly MarkdownNode[] {
  const nodes: MarkdownNode[] = [];
  let start = 0;
  let at = text.indexOf('@');
  while (pattern && at >= 0) {
    pattern.lastIndex = at;
    const token = pattern.exec(text)?.[0];
    if (token) {
      nodes.push(text.slice(start, at), element('kelvo-mention', [token]));
      start = at + token.length;
    }
    at = text.indexOf('@', token ? start : at + 1);
  }
  return [...nodes, text.slice(start)];
}

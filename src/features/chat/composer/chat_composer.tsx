/*
 * Lays out the bottom row of a conversation around one `ComposerState`, which holds the words,
 * staged pictures, mentions and recording. `useComposer` creates that state once and starts it,
 * and the parts below listen to its values and call back into it. The quote belongs to the page
 * instead and is read from there. While `chat.blockedText` is set, the input gives way to the
 * reason and to a copy of the unsent words. As the state lives above both branches, the words
 * survive that change.
 */
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useState } from 'react';
import { stripMarkdown } from '../../../core/strip_markdown';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { replyPreviewOf } from '../../../data/messages/reply_snapshot';
import { ArriveFade } from '../../../motion/arrive_fade';
import { PreserveSwitcher } from '../../../motion/content_swap';
import { FoldReveal } from '../../../motion/fold';
import { Pressable } from '../../../motion/pressable';
import type { WindowMetrics } from '../../../platform/window_metrics';
import type { Message } from '../../../protocol/message';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { useOverlayHost } from '../../../widgets/overlays/overlay_context';
import { overlayFrameOf } from '../../../widgets/overlays/overlay_frame';
import { useChatPage } from '../chat_page_seam';
import { chatAudioFocus } from '../media/chat_audio_focus';
import { noticeText } from '../model/chat_notice';
import type { ChatViewController } from '../model/chat_view_controller';
import { AttachButton } from './attach_button';
import styles from './chat_composer.module.css';
import { IconButton, SendSlot } from './composer_buttons';
import { ComposerState } from './composer_state';
import { draftExtras } from './draft_extras';
import { HoldBar } from './hold_bar';
import { keptDrafts } from './kept_drafts';
import { MentionPanelSlot } from './mention_panel';
import { refusedMessages } from './refused_messages';
import { StagedBar } from './staged_bar';
import { useStopChoice } from './stop_choice';
import { LockedField, TextField } from './text_field';
import type { VoiceRecording } from './voice_recording';

/** What the page asks of its composer. */
export type ChatComposerHandle = Pick<
  ComposerState,
  'addText' | 'editText' | 'focus' | 'saveDraft' | 'recording'
>;

/**
 * Where the member writes: the last row of the conversation screen, as high as it needs to be. Where nothing can be
 * sent, it says why.
 */
export function ChatComposer({
  chat,
  ref,
}: {
  chat: ChatViewController;
  ref?: Ref<ChatComposerHandle>;
}) {
  const composer = useComposer(chat);
  // The page gets the state object itself; just the type narrows it to the few members of the
  // handle.
  useImperativeHandle(ref, () => composer, [composer]);
  const blocked = useValue(chat.blockedText);
  const notice = useValue(chat.notice);
  // After a failed history the locked line skips the notice and shows `blocked`; it does the same
  // when the notice has no text.
  const hasMessages = !useValue(chat.history.historyFailed);
  const { metrics } = useOverlayHost();
  const tight = useRead(metrics, (metrics) => overlayFrameOf(metrics.value).tight);
  return (
    // A tap beside the text must not take the focus from it: the keyboard would go.
    <form
      className={styles.composer}
      data-tight={tight || undefined}
      data-quote={useValue(useChatPage().replyTarget) !== undefined || undefined}
      data-images={useValue(composer.staged).length > 0 || undefined}
      onMouseDown={(event) => {
        // The textarea is exempt because its own default places the caret and selects text.
        if (!(event.target instanceof HTMLTextAreaElement)) event.preventDefault();
      }}
      onKeyDown={(event) => {
        // During a composition, Enter and the arrows belong to the input method, so the mention
        // list must not take them. The flag is read from the native event, since React's keyboard
        // event does not carry it.
        if (!event.nativeEvent.isComposing) composer.mentionChoice.onKeyDown(event);
      }}
    >
      <MentionPanelSlot choice={composer.mentionChoice} />
      <ArriveFade arrive={false} token={blocked !== undefined}>
        {blocked === undefined ? (
          <>
            <FoldHold value={noticeText(notice) || undefined}>
              {(text) => <Note text={text} />}
            </FoldHold>
            <div className={styles.added}>
              <ReplyBar />
              <Staged composer={composer} />
            </div>
            <InputRow chat={chat} composer={composer} />
          </>
        ) : (
          <>
            <Unsent composer={composer} />
            <div className={styles.locked}>
              <KelvoLineIcon kind="lock" size={16} />
              {/* The notice refers to the messages. */}
              {(hasMessages && noticeText(notice)) || blocked}
            </div>
          </>
        )}
      </ArriveFade>
      <BottomPad />
    </form>
  );
}

function useComposer(chat: ChatViewController): ComposerState {
  // The hooks run on every render, but the state keeps the objects of the first one. A different
  // `chat` passed later would not reach it, so another conversation needs a composer mounted anew.
  const setup = {
    chat,
    page: useChatPage(),
    drafts: useProvider(keptDrafts),
    refused: useProvider(refusedMessages),
    extras: useProvider(draftExtras),
    members: useProvider(DataProviders.channelMemberDirectory),
    gateway: useProvider(DataProviders.mediaCaptureGateway),
    governor: useProvider(DataProviders.sessionGovernor),
  };
  const [composer] = useState(() => new ComposerState(setup));
  // What `start` returns serves as the cleanup, so it runs when the composer unmounts.
  useEffect(() => composer.start(), [composer]);
  useSilence(composer.recording);
  return composer;
}

/** Nothing else of the app sounds into a recording. */
function useSilence({ state }: VoiceRecording): void {
  const focus = useProvider(chatAudioFocus);
  useEffect(() => {
    // One object per effect, as claim and release have to name the same holder. Its empty
    // `pauseFromOther` means that a recording goes on even if something else asks for the sound.
    const silence = { pauseFromOther() {} };
    const follow = (recording: unknown) =>
      recording ? focus.claim(silence) : focus.release(silence);
    const end = state.listen(follow);
    return () => {
      // Stops listening first, so that no late change can claim the focus again after the release.
      // The release is needed for an unmount in the middle of a recording, when no end of it would
      // be heard.
      end();
      focus.release(silence);
    };
  }, [focus, state]);
}

/**
 * In voice mode the hold bar replaces the field and the send slot is left out. The agents that can
 * be stopped are read when the choice is asked for, not when the row renders, so the list is not
 * outdated.
 */
function InputRow({ chat, composer }: { chat: ChatViewController; composer: ComposerState }) {
  const voice = useValue(composer.voiceMode);
  const chooseStop = useStopChoice();
  return (
    <div className={styles.row}>
      <IconButton
        icon={voice ? 'kbd' : 'mic'}
        label={voice ? '切换到键盘' : '切换到语音'}
        onClick={() => composer.toggleVoiceMode()}
      />
      <PreserveSwitcher swapKey={voice} className={styles.field} look={styles.mode}>
        {voice ? (
          <HoldBar recording={composer.recording} />
        ) : (
          <TextField
            input={composer.input}
            mentions={composer.mentions}
            onBlur={() => composer.saveDraft()}
          />
        )}
      </PreserveSwitcher>
      <AttachButton onPick={(source) => void composer.stageImage(source === 'camera')} />
      {!voice && (
        <SendSlot
          chat={chat}
          composer={composer}
          onStop={() => void composer.stopWork(() => chooseStop(chat.stopTargetVms()))}
        />
      )}
    </div>
  );
}

function Staged({ composer }: { composer: ComposerState }) {
  // The bar opens with the first picture and folds away after the last one is removed or sent.
  const images = useValue(composer.staged);
  return (
    <FoldReveal open={images.length > 0} dropWhenClosed>
      <StagedBar images={images} onRemove={(id) => composer.unstage(id)} />
    </FoldReveal>
  );
}

function ReplyBar() {
  // Cancelling just clears the page's value; `FoldHold` goes on showing the old quote while the
  // bar closes.
  const page = useChatPage();
  return (
    <FoldHold value={useValue(page.replyTarget)}>
      {(message: Message) => (
        <div className={styles.reply}>
          <span>
            <b>{message.senderName}</b> {stripMarkdown(replyPreviewOf(message))}
          </span>
          <Pressable
            kind="text"
            aria-label="取消引用"
            onClick={() => page.setReplyTarget(undefined)}
          >
            <KelvoLineIcon kind="x" size={11} strokeWidth={2.6} />
          </Pressable>
        </div>
      )}
    </FoldHold>
  );
}

/** What the member has written in a chat where nothing can be sent any more. */
function Unsent({ composer }: { composer: ComposerState }) {
  // Serves both as the visible status and as the label of the locked field. Text of nothing but
  // spaces trims to an empty string, which becomes `undefined` below, so the block stays closed
  // for it.
  const label = '你写的还在，可以复制留着';
  return (
    <FoldHold value={useValue(composer.input.text).trim() || undefined}>
      {(text) => (
        <div className={styles.unsent} data-testid="composer-unsent">
          <div className={styles.unsentHead} role="status">
            {label}
            <Pressable kind="text" onClick={() => composer.clearText()}>
              知道了
            </Pressable>
          </div>
          <LockedField text={text} label={label} />
        </div>
      )}
    </FoldHold>
  );
}

function Note({ text }: { text: string }) {
  return (
    <div className={styles.note} role="status">
      <KelvoLineIcon kind="cloudOff" size={16} />
      {text}
    </div>
  );
}

/** Folds open while there is a value, and closes over the last one. */
function FoldHold<T>({
  value,
  children,
}: {
  /**
   * `undefined` means closed. An empty string would count as a value and open an empty fold, which
   * is why callers turn it into `undefined` first.
   */
  value: T | undefined;
  /**
   * Is also called with the last value while the fold closes, so it must not assume that the value
   * still holds.
   */
  children: (value: T) => ReactNode;
}) {
  const [last, setLast] = useState(value);
  // Setting state during render makes React render again before anything is shown, so no frame has
  // the old value. The comparison ends this after one round. When "A" turns into `undefined`,
  // `last` stays "A", and the fold closes with "A" still in it.
  if (value !== undefined && !Object.is(value, last)) setLast(value);
  const shown = value ?? last;
  return (
    <FoldReveal open={value !== undefined}>{shown !== undefined && children(shown)}</FoldReveal>
  );
}

/** Keeps clear of the system's bars, which the keyboard covers. */
function BottomPad() {
  const { metrics } = useOverlayHost();
  return <div style={{ height: useRead(metrics, (metrics) => bottomPadOf(metrics.value)) }} />;
}

/**
 * Upright, the keyboard eats up the inset as it rises: with a `bottom` of 34, a keyboard of 0
 * leaves 34, one of 20 leaves 14, and one of 300 leaves 0 instead of a negative height.
 */
function bottomPadOf(metrics: WindowMetrics): number {
  const { keyboard, compactLandscape, bottom } = overlayFrameOf(metrics);
  if (!compactLandscape) return Math.max(0, bottom - keyboard);
  // On a phone on its side height is scarce: an open keyboard takes the whole pad away, and
  // without one it is capped, so a `bottom` of 21 gives 14.
  return keyboard > 0 ? 0 : Math.min(bottom, 14);
}

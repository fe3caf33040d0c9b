import { useState } from 'react';
import * as GlyphUtil from '../../../core/glyph_util';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { useBusyGrace } from '../../../motion/busy_grace';
import { TextSwap } from '../../../motion/content_swap';
import { ExitHold } from '../../../motion/exit_out';
import { Pressable } from '../../../motion/pressable';
import { accentOf } from '../../../widgets/chat_row/avatar_rules';
import { KelvoChatAvatar } from '../../../widgets/chat_row/chat_avatar';
import { ChatAvatarImage } from '../../../widgets/chat_row/chat_avatar_image';
import { KelvoLineIcon } from '../../../widgets/icons/line_icon';
import { KelvoSpinLoader } from '../../../widgets/loaders/spin_loader';
import type { OwnSignature } from '../account/own_signature';
import { useChangeAvatar } from '../account/use_change_avatar';
import { useEditProfile } from '../account/use_edit_profile';
import styles from './me_hero.module.css';

/** Who is signed in, as others see them. */
export function MeHero() {
  const {
    name,
    account = '',
    signature,
    orgNames,
  } = useValue(useProvider(DataProviders.authStore));
  return (
    <div className={styles.hero}>
      <AvatarButton />
      <h1 className={styles.name}>
        <TextSwap text={name || account} wraps />
      </h1>
      <p className={styles.account}>@{account}</p>
      {signature && (
        <ArriveFade className={styles.signature}>
          <TextSwap text={signature} wraps />
        </ArriveFade>
      )}
      {orgNames && (
        <ArriveFade className={styles.orgs}>
          <span>{orgNames}</span>
        </ArriveFade>
      )}
    </div>
  );
}

function AvatarButton() {
  const { memberId = '', name, account, avatar } = useValue(useProvider(DataProviders.authStore));
  const cache = useProvider(DataProviders.attachmentCache);
  const { busy, change } = useChangeAvatar();
  const waiting = useBusyGrace(busy);
  const pictures = useLastTwo(avatar);
  return (
    <Pressable
      kind="object"
      className={styles.avatar}
      aria-label="更换头像"
      onClick={({ currentTarget }) => void change(currentTarget.getBoundingClientRect())}
    >
      <KelvoChatAvatar
        kind="human"
        accent={accentOf(memberId, false)}
        glyph={GlyphUtil.glyphOf(name || account || '') || '?'}
        size={88}
        glyphSize={36}
        image={pictures.map((picture) => (
          <ChatAvatarImage key={picture} cache={cache} avatar={picture} />
        ))}
      />
      <ExitHold value={waiting || undefined} shape="fade" className={styles.veil}>
        {() => (
          <ArriveFade className={styles.veil}>
            <KelvoSpinLoader size={22} />
          </ArriveFade>
        )}
      </ExitHold>
      <span className={styles.badge}>
        <KelvoLineIcon kind="camera" size={16} />
      </span>
    </Pressable>
  );
}

/** The picture, and under it the one before: that one is seen until the new one has been fetched. */
function useLastTwo(avatar: string | undefined): readonly string[] {
  const [pictures, setPictures] = useState(avatar ? [avatar] : []);
  if (avatar && avatar !== pictures.at(-1)) setPictures([...pictures.slice(-1), avatar]);
  else if (!avatar && pictures.length > 0) setPictures([]);
  return pictures;
}

export function EditButton({ signature }: { signature: OwnSignature }) {
  const edit = useEditProfile(signature);
  return (
    <div className={styles.editPlace}>
      <Pressable kind="chrome" foreground className={styles.edit} onClick={() => void edit()}>
        <KelvoLineIcon kind="edit" size={16} />
        编辑资料
      </Pressable>
    </div>
  );
}

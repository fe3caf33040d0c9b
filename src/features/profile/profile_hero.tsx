import * as GlyphUtil from '../../core/glyph_util';
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';
import { PreserveSwitcher, TextSwap } from '../../motion/content_swap';
import type { ChatPresenceDot } from '../../widgets/chat_row/chat_row_vm';
import { PersonAvatar } from '../../widgets/chat_row/person_avatar';
import { KelvoTag } from '../../widgets/controls/tag';
import { KelvoBreatheDot } from '../../widgets/loaders/breathe_dot';
import {
  displayNameOf,
  type ProfileAgentData,
  type ProfileData,
  type ProfileHumanData,
} from './profile_controller';
import styles from './profile_hero.module.css';
import * as ProfilePresence from './profile_presence';
import { SwapIn } from './swap_in';

export function HumanHero({ data }: { data: ProfileHumanData }) {
  const { user, isFriend, remark, signature } = data;
  const presence = useProvider(DataProviders.presenceRepository);
  const state = useRead(presence.changes, () => presence.humanStateOf(user.id));
  return (
    <Hero
      isAgent={false}
      id={user.id}
      face={displayNameOf(data)}
      avatar={user.avatar}
      name={isFriend ? displayNameOf(data) : user.name}
      account={isFriend && remark ? `${user.name} · @${user.account}` : `@${user.account}`}
      presence={ProfilePresence.ofHuman(state)}
      signature={signature}
    />
  );
}

export function AgentHero({ data: { agent } }: { data: ProfileAgentData }) {
  const { id = '', name = '', account = '', avatar } = agent;
  const presence = useProvider(DataProviders.presenceRepository);
  const status = useRead(presence.changes, () => presence.agentStatusOf(id));
  return (
    <Hero
      isAgent
      id={id}
      face={name}
      avatar={avatar}
      name={name}
      account={`@${account}`}
      presence={ProfilePresence.ofAgent(status)}
    />
  );
}

function Hero({
  isAgent,
  id,
  face,
  avatar,
  name,
  account,
  presence,
  signature,
}: {
  isAgent: boolean;
  id: string;
  /** The name whose first character stands in for the picture. */
  face: string;
  avatar: string | undefined;
  name: string;
  account: string;
  presence: ProfilePresence.ProfilePresence;
  signature?: string;
}) {
  return (
    <div className={styles.hero}>
      <ProfileAvatar
        isAgent={isAgent}
        id={id}
        name={face}
        avatar={avatar}
        size={72}
        dot={presence.dot}
      />
      <div className={styles.name}>
        <h2>
          <SwapIn key={name}>{name}</SwapIn>
        </h2>
        {isAgent && <KelvoTag label="Agent" size="large" />}
      </div>
      <div className={styles.account}>
        <SwapIn key={account}>{account}</SwapIn>
      </div>
      <PresenceLine presence={presence} />
      {signature && <p className={styles.signature}>{signature}</p>}
    </div>
  );
}

export function PresenceLine({
  presence: { kind, text },
}: {
  presence: ProfilePresence.ProfilePresence;
}) {
  return (
    <div className={styles.presence}>
      <PreserveSwitcher swapKey={kind}>
        <PresenceDot kind={kind} />
      </PreserveSwitcher>
      <TextSwap text={text} wraps className={styles.state} />
    </div>
  );
}

function PresenceDot({ kind }: { kind: ProfilePresence.ProfilePresence['kind'] }) {
  return (
    <span className={styles.dot} data-kind={kind}>
      {kind === 'busy' && <KelvoBreatheDot size={8} />}
    </span>
  );
}

export function ProfileAvatar({
  isAgent,
  id,
  name,
  avatar,
  size,
  dot,
}: {
  isAgent: boolean;
  id: string;
  name: string;
  avatar: string | undefined;
  size: 72 | 24;
  dot?: ChatPresenceDot;
}) {
  return (
    <PersonAvatar
      person={{ id, name, avatar, isAgent }}
      size={size}
      glyphSize={size === 72 ? 30 : undefined}
      dot={dot}
      dotSize={18}
      dotRing={3}
      className={styles.avatar}
    />
  );
}

/** An account that does not exist any more: there is nothing to do with it. */
export function GoneHero({ data }: { data: ProfileData }) {
  const isAgent = data.kind === 'agent';
  const name = isAgent ? (data.agent.name ?? '') : data.user.name;
  return (
    <div className={styles.hero}>
      <span className={styles.gone} data-agent={isAgent || undefined} aria-hidden>
        {glyphOf(name)}
      </span>
      <div className={styles.name}>
        <h2>{name}</h2>
        {isAgent && <KelvoTag label="Agent" size="large" />}
      </div>
      <span className={styles.pill}>已注销</span>
    </div>
  );
}

function glyphOf(name: string): string {
  return GlyphUtil.glyphOf(name) || '?';
}

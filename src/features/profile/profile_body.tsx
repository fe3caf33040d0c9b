import { useValue } from '../../core/use_value';
import { ArriveFade } from '../../motion/arrive_fade';
import { SkeletonBreath } from '../../motion/skeleton';
import { KelvoPillButton } from '../../widgets/controls/pill_button';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { CardStack } from './card_stack';
import styles from './profile_body.module.css';
import type { ProfileCard } from './profile_card';
import { ProfileCardContext, useProfileCard } from './profile_card_context';
import { ProfileContent } from './profile_content';
import type { ProfileView } from './profile_controller';
import { ProfileHead } from './profile_head';
import { RemarkPage } from './remark_page';

/** The content of the card: the subject's page, and what the member has opened on top of it. */
export function ProfileBody({ card }: { card: ProfileCard }) {
  const view = useValue(card.controller.view);
  const remarkOpen = useValue(card.remarkOpen);
  const { data, depth } = view;
  return (
    <ProfileCardContext value={card}>
      <CardStack depth={depth + Number(remarkOpen)}>
        {remarkOpen && data?.kind === 'human' ? (
          <RemarkPage data={data} />
        ) : (
          <>
            <ProfileHead deeper={depth > 1} />
            <div className={styles.scroll}>
              <ArriveFade key={`${view.subjectId}-${view.status}`}>
                <Subject view={view} />
              </ArriveFade>
            </div>
          </>
        )}
      </CardStack>
    </ProfileCardContext>
  );
}

function Subject({ view }: { view: ProfileView }) {
  const { controller } = useProfileCard();
  if (view.status === 'loading') return <Skeleton />;
  if (view.data) return <ProfileContent view={view} data={view.data} />;
  return (
    <div className={styles.error} role="alert">
      <span className={styles.alert}>
        <KelvoLineIcon kind="alert" size={26} />
      </span>
      资料加载失败
      <KelvoPillButton label="重试" onClick={() => void controller.load()} />
    </div>
  );
}

function Skeleton() {
  return (
    <SkeletonBreath>
      <div className={styles.skeleton} role="status" aria-label="加载中">
        <i className={styles.face} />
        <i className={styles.name} />
        <i className={styles.line} />
        <i className={styles.block} />
      </div>
    </SkeletonBreath>
  );
}

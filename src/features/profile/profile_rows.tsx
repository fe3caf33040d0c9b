import { Children, type ReactNode, useRef } from 'react';
import { useValue } from '../../core/use_value';
import { useBusyGrace } from '../../motion/busy_grace';
import { BusyLabel } from '../../motion/busy_label';
import { usePage } from '../../motion/pages/page_context';
import { type AgentModelView, selfManaged } from '../../protocol/model';
import { ChatIcon } from '../../widgets/icons/chat_icon';
import { KelvoSpinLoader } from '../../widgets/loaders/spin_loader';
import { useOverlayFrame } from '../../widgets/overlays/overlay_frame';
import { KelvoGroupDivided } from '../../widgets/rows/group_divided';
import { KelvoGroupRow } from '../../widgets/rows/group_row';
import { KelvoPressableRow } from '../../widgets/rows/pressable_row';
import { useModelPicker } from '../models/open';
import { ModelVendorIcon } from '../models/picker/model_vendor_icon';
import { useProfileCard } from './profile_card_context';
import type { ProfileHumanData } from './profile_controller';
import { ProfileAvatar } from './profile_hero';
import styles from './profile_rows.module.css';
import { SwapIn } from './swap_in';

/** Rows on one card; nothing when there are none. */
export function ProfileGroup({ children }: { children: ReactNode }) {
  const [first, ...others] = Children.toArray(children);
  if (first === undefined) return null;
  return (
    <div className={styles.group}>
      {first}
      {Children.map(others, (row) => (
        <KelvoGroupDivided>{row}</KelvoGroupDivided>
      ))}
    </div>
  );
}

/** `line` begins with the organisation; departments and the title follow. */
export function OrgRow({ line }: { line: string }) {
  const [name, ...place] = line.split(' · ');
  return (
    <KelvoGroupRow
      title="企业"
      value={name}
      detail={place.join(' · ') || undefined}
      detailLines={3}
    />
  );
}

export function RemarkRow({ data: { remark } }: { data: ProfileHumanData }) {
  const card = useProfileCard();
  return (
    <KelvoGroupRow
      title="备注"
      value={<SwapIn key={remark}>{remark ?? '未设置'}</SwapIn>}
      valueMuted={remark === undefined}
      chevron
      onClick={() => {
        card.remarkOpen.value = true;
      }}
    />
  );
}

/** Whose agent it is, as far as the member may know. */
export function ownerOf({ ownerId: id, ownerName: name, ownerAvatar: avatar }: AgentModelView) {
  return id && name ? { id, name, avatar } : undefined;
}

export function OwnerRow({
  owner,
  agentName,
}: {
  owner: { id: string; name: string; avatar: string | undefined };
  agentName: string;
}) {
  const { controller } = useProfileCard();
  return (
    <KelvoGroupRow
      title="归属"
      value={
        <span className={styles.value}>
          <ProfileAvatar {...owner} isAgent={false} size={24} />
          <span className={styles.text}>{owner.name}</span>
        </span>
      }
      chevron
      onClick={() => void controller.navigate(owner.id, `${agentName} 的归属人`)}
    />
  );
}

export function ModelRow({ agent }: { agent: AgentModelView }) {
  const card = useProfileCard();
  const pickModel = useModelPicker();
  const { pad } = useOverlayFrame();
  const row = useRef<HTMLDivElement>(null);
  if (selfManaged(agent)) return <KelvoGroupRow title="模型" value="由宿主配置" />;
  const { modelState, modelName, modelRef, modelProvider, vendorId } = agent;
  const isUsable = modelState === 'ok';
  return (
    <div ref={row}>
      <KelvoGroupRow
        title="模型"
        value={
          isUsable ? (
            <span className={styles.value}>
              <ModelVendorIcon vendorId={vendorId} size={18} />
              <span className={styles.text}>{modelName ?? modelRef}</span>
            </span>
          ) : (
            '未配置，点击选择'
          )
        }
        detail={(isUsable && modelProvider) || undefined}
        chevron
        onClick={() => {
          const anchor = pad ? row.current?.getBoundingClientRect() : undefined;
          void card.switchModel(agent, pickModel, anchor);
        }}
      />
    </div>
  );
}

export function HostRow({ agent }: { agent: AgentModelView }) {
  const { hostDeviceId, hostDeviceName, hostDeviceOnline } = agent;
  if (!hostDeviceId) return <KelvoGroupRow title="宿主" value="未绑定设备（待安置）" valueMuted />;
  return (
    <KelvoGroupRow
      title="宿主"
      value={
        <span className={styles.value}>
          <i className={styles.dot} data-online={hostDeviceOnline || undefined} />
          <span className={styles.text}>{hostDeviceName ?? hostDeviceId}</span>
        </span>
      }
    />
  );
}

export function ArchiveRow({ isMine }: { isMine: boolean }) {
  const card = useProfileCard();
  const page = usePage();
  return (
    <KelvoGroupRow
      title={isMine ? '进入完整档案' : '查看完整档案'}
      leading={
        <span className={styles.bot}>
          <ChatIcon kind="bot" size={18} />
        </span>
      }
      chevron
      onClick={() => page && void card.openArchive(page)}
    />
  );
}

export function UnfriendRow({ data }: { data: ProfileHumanData }) {
  const card = useProfileCard();
  const page = usePage();
  const removing = useValue(card.removing);
  const spins = useBusyGrace(removing);
  return (
    <KelvoPressableRow
      disabled={removing}
      onClick={() => page && void card.removeFriend(data, page)}
    >
      <div className={styles.danger}>
        <BusyLabel busy={spins} indicator={<KelvoSpinLoader size={18} />}>
          删除好友
        </BusyLabel>
      </div>
    </KelvoPressableRow>
  );
}

/*
 * Shows an agent's model as a settings row and words the note that belongs below it. The row, its
 * value and the note each ask first whether the host manages the model, so that answer outranks a
 * missing model in all three places.
 */
import { PreserveSwitcher } from '../../../motion/content_swap';
import { type AgentModelView, selfManaged } from '../../../protocol/model';
import { KelvoGroupRow } from '../../../widgets/rows/group_row';
import styles from './chat_detail_model_row.module.css';
import { isCorpRef } from './model_picker_groups';
import { ModelVendorIcon } from './model_vendor_icon';

/** The settings row with an agent's model; a tap leads to the choice of another one, unless its host chooses. */
export function ChatDetailModelRow({
  model,
  onClick,
}: {
  model: AgentModelView;
  onClick?: () => void;
}) {
  const isOwnMatter = selfManaged(model);
  // Without a handler the row also loses its chevron, which is derived from `choose` below.
  const choose = isOwnMatter ? undefined : onClick;
  return (
    <KelvoGroupRow
      title="模型"
      value={
        <PreserveSwitcher
          swapKey={`${model.modelRef}|${model.modelState}|${isOwnMatter}`}
          look={styles.value}
          className={styles.values}
        >
          <ModelValue model={model} />
        </PreserveSwitcher>
      }
      chevron={choose !== undefined}
      onClick={choose}
    />
  );
}

function ModelValue({ model }: { model: AgentModelView }) {
  const { modelRef, modelName, modelProvider, modelState, vendorId } = model;
  // Must stay before the check for 'missing': a self-managed agent may have no usable model on
  // record and still reads as set by its host.
  if (selfManaged(model)) return '由宿主配置';
  if (modelState === 'missing') return <span className={styles.missing}>已失效</span>;
  return (
    <>
      <div className={styles.line}>
        <ModelVendorIcon vendorId={vendorId} size={18} />
        <span className={styles.text}>{modelName}</span>
      </div>
      {modelProvider && (
        <div className={`${styles.line} ${styles.provider}`}>
          <span className={styles.mark} data-corp={isCorpRef(modelRef) || undefined} />
          <span className={styles.text}>{modelProvider}</span>
        </div>
      )}
    </>
  );
}

/** What the section around the row says below it. */
export function modelFootOf(model: AgentModelView, canEdit: boolean): string | undefined {
  // Said even to those who cannot edit, unlike the advice below, which only helps someone able to
  // choose again.
  if (selfManaged(model)) return '宿主自管模型，平台切换无效';
  const isGone = canEdit && model.modelState === 'missing';
  return isGone ? '原模型已从可用集移除，请重新选择' : undefined;
}

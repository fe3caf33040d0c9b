/*
 * Lists artifacts as rows of a folding card and ties each row to what a tap and a long press do.
 * The rules imported from `artifact_rule` pick the kind of tap and the text to copy;
 * `useArtifactActs` turns those picks into callbacks, and `ArtifactRow` hands them to the row. A
 * tap looks at pictures on the root stack, copies a path or opens a link outside the app. Copying
 * and failures to open the viewer are told by a toast.
 */
import { useRootStack } from '../../../../motion/pages/page_context';
import type { ProjectArtifact } from '../../../../protocol/project_artifact';
import { KelvoLineIcon } from '../../../../widgets/icons/line_icon';
import { outsideAddress } from '../../../../widgets/markdown/outside_address';
import { KelvoContextMenuPress } from '../../../../widgets/overlays/context_menu/context_menu_press';
import { useToast } from '../../../../widgets/overlays/overlay_context';
import { KelvoGroupRow } from '../../../../widgets/rows/group_row';
import { copyOf, iconOf, labelOf, tapOf, trailOf } from './artifact_rule';
import { FlowCard, FlowSection } from './flow_section';
import { FoldedRows } from './folded_rows';
import { openArtifactViewer } from './open_artifact_viewer';
import styles from './project_artifact_section.module.css';

/** What a task or a mission delivered. */
export function ProjectArtifactSection({
  artifacts,
  total,
}: {
  artifacts: readonly ProjectArtifact[];
  /** All of them, where `artifacts` are not. */
  total: number;
}) {
  return (
    <FlowSection
      title="交付物"
      note={`${total}`}
      noteTestId="artifact-count"
      testId="artifact-section"
    >
      <FlowCard>
        <FoldedRows
          items={artifacts}
          most={6}
          moreLabel={(count) => `另外 ${count} 件`}
          arrowFirst
          testId="artifact-more"
        >
          {(artifact, index) => <ArtifactRow key={index} artifact={artifact} index={index} />}
        </FoldedRows>
      </FlowCard>
    </FlowSection>
  );
}

function ArtifactRow({ artifact, index }: { artifact: ProjectArtifact; index: number }) {
  const { kind, note } = artifact;
  const acts = useArtifactActs(artifact);
  // Only 'look' and 'open' lead somewhere, so only they get a chevron; a row that copies its path
  // has none.
  const tap = tapOf(artifact);
  const row = (
    <KelvoGroupRow
      data-testid={`artifact-row-${index}`}
      topDivider={index > 0}
      leading={
        <span className={styles.icon}>
          <KelvoLineIcon kind={iconOf(kind)} size={20} />
        </span>
      }
      title={labelOf(artifact)}
      subtitle={note}
      value={trailOf(artifact)}
      chevron={tap === 'look' || tap === 'open'}
      onClick={acts.tap}
    />
  );
  return (
    <KelvoContextMenuPress enabled={acts.copy !== undefined} onOpen={() => acts.copy?.()}>
      {row}
    </KelvoContextMenuPress>
  );
}

/** What a tap and a long press on the artifact do; undefined where they do nothing. */
function useArtifactActs(artifact: ProjectArtifact) {
  const stack = useRootStack();
  const toast = useToast();
  // Catches a refused or absent clipboard itself and tells of it, so callers may drop the promise
  // with `void`.
  const copy = async (text: string, said: string) => {
    try {
      await navigator.clipboard.writeText(text);
      toast.show('copy', said);
    } catch {
      toast.show('alert', '复制失败', { failed: true });
    }
  };
  const { name, images, url = '', path = '' } = artifact;
  const taps = {
    // The viewer's code is loaded at the first need, so opening can fail; without the catch the
    // rejection would go unhandled and the tap would seem dead.
    look: () =>
      openArtifactViewer(stack, { name, images }).catch(() =>
        toast.show('alert', '操作失败，请稍后重试', { failed: true }),
      ),
    copyPath: () => copy(path, '在同事的电脑上，手机打不开 · 路径已复制'),
    open: async () => {
      // Where `outsideAddress` gives nothing, the raw `url` is copied instead, so the tap still
      // has a result.
      const address = outsideAddress(url);
      if (address) openOutside(address);
      else await copy(url, '链接已复制，可以在浏览器里打开');
    },
  };
  const tap = tapOf(artifact);
  const kept = copyOf(artifact);
  // Both stay undefined where the rules give nothing, and the row and the press wrapper read that
  // as "not enabled".
  return {
    tap: tap && (() => void taps[tap]()),
    copy: kept && (() => void copy(kept.text, kept.said)),
  };
}

/**
 * Clicks a link that is never put into the page; `noopener` keeps the opened page from reaching
 * this one.
 */
function openOutside(address: string): void {
  const link = document.createElement('a');
  Object.assign(link, { href: address, target: '_blank', rel: 'noopener' });
  link.click();
}

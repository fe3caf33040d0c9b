/*
 * Decides how an artifact appears in its row and what touching it does, from its kind and from
 * which of its fields are filled. `trailOf` builds on `tapOf`, so the words at the end of the row
 * agree with the tap.
 */
import type { ProjectArtifact } from '../../../../protocol/project_artifact';
import type { KelvoLineIconKind } from '../../../../widgets/icons/line_icon';

/** What a tap on an artifact does on this device. */
export type ArtifactTap = 'look' | 'open' | 'copyPath' | undefined;

const icons: ReadonlyMap<string, KelvoLineIconKind> = new Map([
  ['image', 'image'],
  ['page', 'monitor'],
  ['video', 'video'],
  ['package', 'package'],
  ['commit', 'commit'],
  ['link', 'link'],
]);

/**
 * Kinds without an entry get the icon of a text file.
 */
export const iconOf = (kind: string): KelvoLineIconKind => icons.get(kind) ?? 'fileText';

export function labelOf({ kind, name, commit }: ProjectArtifact): string {
  return kind === 'commit' && commit ? `${commit.slice(0, 7)} · ${name}` : name;
}

export function tapOf(artifact: ProjectArtifact): ArtifactTap {
  const { kind, images, mobileOpenable, path, url } = artifact;
  // An image without pictures goes on to the rules below and may still copy its path or open.
  if (kind === 'image' && images.length > 0) return 'look';
  if (kind !== 'commit' && !mobileOpenable && path) return 'copyPath';
  return mobileOpenable && url ? 'open' : undefined;
}

/** At the end of its row. */
export function trailOf(artifact: ProjectArtifact): string | undefined {
  const tap = tapOf(artifact);
  if (tap === 'look') return `${artifact.count ?? artifact.images.length} 张`;
  return tap === 'copyPath' ? '在电脑上' : undefined;
}

/** What a long press copies, and the words that tell of it. */
export function copyOf(
  artifact: ProjectArtifact,
): { readonly text: string; readonly said: string } | undefined {
  const { kind, url, commit, mobileOpenable } = artifact;
  // The link comes first: a commit that can be opened here copies its address, not its hash.
  if (mobileOpenable && url) return { text: url, said: '链接已复制' };
  return kind === 'commit' && commit ? { text: commit, said: '提交号已复制' } : undefined;
}

/*
 * Shows the glass surfaces and buttons against backgrounds that bring out their look. Every kind
 * of surface in `kinds` lies over coloured stripes, and the same set of buttons appears twice,
 * over the stripes and on the plain page. The two sets are separate instances, so saving in one
 * leaves the other alone.
 */
import { useState } from 'react';
import { KelvoGlassButton, KelvoGlassTextButton } from '../../widgets/glass/glass_button';
import { type KelvoGlassKind, KelvoGlassSurface } from '../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import { Group } from '../group';
import type { GallerySection } from '../section';

/**
 * The annotation rejects an unknown kind but does not demand a complete list, so a kind added to
 * the type has to be added here by hand.
 */
const kinds: KelvoGlassKind[] = ['regular', 'thick', 'sheet', 'hud', 'clear'];
/**
 * Three bands of 24px followed by 48px of page background, repeating every 120px. Hard edges come
 * from giving each colour both its start and its end.
 */
const stripes =
  'repeating-linear-gradient(45deg, #ffb020 0 24px, #ff5147 24px 48px, #3b76ff 48px 72px, var(--background) 72px 120px)';
const noop = () => {};

function Demo() {
  return (
    <>
      <Group title="Surfaces" surface={stripes}>
        {kinds.map((kind) => (
          <KelvoGlassSurface
            key={kind}
            glassKind={kind}
            radius={24}
            style={{ width: '100%', padding: 20 }}
          >
            {kind} 玻璃上的文字
          </KelvoGlassSurface>
        ))}
      </Group>
      <Group title="Buttons, over colours" surface={stripes}>
        <Buttons />
      </Group>
      <Group title="Buttons, on a page">
        <Buttons />
      </Group>
    </>
  );
}

function Buttons() {
  const [busy, setBusy] = useState(false);
  // Plays a save that takes 1.5 seconds: `busy` goes on at once and the timer turns it off. The
  // two 正在保存 buttons below are busy for good, to show that state at rest.
  const work = () => {
    setBusy(true);
    setTimeout(() => setBusy(false), 1500);
  };
  // One element can serve several buttons, since it merely describes an icon and React mounts a
  // separate one in each place.
  const close = <KelvoLineIcon kind="x" size={20} />;
  return (
    <>
      <KelvoGlassButton
        label="返回"
        icon={<KelvoLineIcon kind="back" size={22} />}
        onClick={noop}
      />
      <KelvoGlassButton label="关闭" icon={close} onClick={noop} enabled={false} />
      <KelvoGlassButton label="关闭" icon={close} onClick={noop} flat />
      <KelvoGlassButton label="关闭" icon={close} onClick={noop} flat enabled={false} />
      <KelvoGlassTextButton label="取消" onClick={noop} />
      <KelvoGlassTextButton label="编辑" onClick={noop} enabled={false} />
      <KelvoGlassTextButton label="保存" onClick={work} busy={busy} primary />
      <KelvoGlassTextButton label="完成" onClick={noop} primary enabled={false} />
      <KelvoGlassTextButton label="正在保存" primary busy />
      <KelvoGlassTextButton label="正在保存" busy />
    </>
  );
}

export default { title: 'Glass', Demo } satisfies GallerySection;

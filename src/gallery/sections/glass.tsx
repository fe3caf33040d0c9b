import { useState } from 'react';
import { KelvoGlassButton, KelvoGlassTextButton } from '../../widgets/glass/glass_button';
import { type KelvoGlassKind, KelvoGlassSurface } from '../../widgets/glass/glass_surface';
import { KelvoLineIcon } from '../../widgets/icons/line_icon';
import type { GallerySection } from '../section';

const kinds: KelvoGlassKind[] = ['regular', 'thick', 'sheet', 'hud', 'clear'];
const behind =
  'repeating-linear-gradient(45deg, #ffb020 0 24px, #ff5147 24px 48px, #3b76ff 48px 72px, var(--background) 72px 120px)';

function Demo() {
  const [busy, setBusy] = useState(false);
  const work = () => {
    setBusy(true);
    setTimeout(() => setBusy(false), 1500);
  };
  return (
    <div style={{ display: 'grid', gap: 16, padding: 16, background: behind }}>
      {kinds.map((kind) => (
        <KelvoGlassSurface key={kind} glassKind={kind} radius={24} style={{ padding: 20 }}>
          {kind} 玻璃上的文字
        </KelvoGlassSurface>
      ))}
      <Row>
        <KelvoGlassButton label="返回" icon={<KelvoLineIcon kind="back" size={22} />} />
        <KelvoGlassButton
          label="关闭"
          icon={<KelvoLineIcon kind="x" size={20} />}
          enabled={false}
        />
        <KelvoGlassButton label="关闭" icon={<KelvoLineIcon kind="x" size={20} />} flat />
      </Row>
      <Row>
        <KelvoGlassTextButton label="取消" onClick={() => {}} />
        <KelvoGlassTextButton label="编辑" enabled={false} onClick={() => {}} />
        <KelvoGlassTextButton label="完成" primary enabled={false} onClick={() => {}} />
        <KelvoGlassTextButton label="保存" primary busy={busy} onClick={work} />
      </Row>
    </div>
  );
}

function Row({ children }: { children: React.ReactNode }) {
  return <div style={{ display: 'flex', gap: 12 }}>{children}</div>;
}

export default { title: 'glass', Demo } satisfies GallerySection;

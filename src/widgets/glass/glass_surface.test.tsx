import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../theme.css';
import { KelvoGlassSurface } from './glass_surface';
import { type GlassQuality, GlassQualityScope, ReduceTransparencyScope } from './kelvo_glass';

test.each<[GlassQuality, boolean, string]>([
  ['premium', false, 'blur(20px) saturate(1.8)'],
  ['standard', false, 'blur(12px)'],
  ['minimal', false, 'none'],
  ['premium', true, 'none'],
])('%s glass, reduced transparency %s: %s', async (quality, solid, filter) => {
  const screen = await render(
    <ReduceTransparencyScope reduce={solid}>
      <GlassQualityScope quality={quality}>
        <KelvoGlassSurface glassKind="thick" radius={24}>
          玻璃
        </KelvoGlassSurface>
      </GlassQualityScope>
    </ReduceTransparencyScope>,
  );
  const look = getComputedStyle(await screen.getByText('玻璃').findElement());
  expect(look.backdropFilter).toBe(filter);
  // What is not blurred must not shine through.
  expect(look.backgroundColor.startsWith('rgb(')).toBe(filter === 'none');
});

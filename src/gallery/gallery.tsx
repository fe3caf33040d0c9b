/*
 * Shows one section's demo inside a frame of a device's size, with controls for section, theme,
 * device, glass and the two reduced modes. All choices live in one settings object that is read
 * from the address once and written back at each change. From there they reach the demo as context
 * scopes, as the size of the frame and as window metrics. The page stack and the toast are made
 * once and serve all sections.
 */
import { useEffect, useState } from 'react';
import { ValueNotifier } from '../core/notifier';
import { MotionReduceScope } from '../motion/motion_scope';
import type { BackHistory } from '../motion/pages/back_history';
import { PageStack } from '../motion/pages/page_stack';
import { PageStackView } from '../motion/pages/page_stack_view';
import { noInsets, type WindowMetrics } from '../platform/window_metrics';
import { GlassQualityScope, ReduceTransparencyScope } from '../widgets/glass/kelvo_glass';
import { KelvoToast } from '../widgets/overlays/kelvo_toast';
import { KelvoToastHost } from '../widgets/overlays/toast_host';
import styles from './gallery.module.css';
import {
  deviceNames,
  devices,
  type GallerySettings,
  readSettings,
  themes,
  writeSettings,
} from './gallery_settings';
import type { GallerySection } from './section';

/**
 * Width and height are placeholders, which the effect in Gallery replaces with the chosen device's
 * size.
 */
const deviceMetrics: WindowMetrics = {
  width: 0,
  height: 0,
  viewPadding: noInsets,
  keyboard: 0,
  navigationKeys: false,
  textScale: 1,
};

/** The shared widgets in their states, on a device of the chosen kind. For developers only. */
export function Gallery({
  sections,
  back,
}: {
  sections: ReadonlyMap<string, GallerySection>;
  back: BackHistory;
}) {
  // Runs for the first render only: from then on the state leads and the address follows. Without
  // a section in the address the first one in the map is taken.
  const [settings, setSettings] = useState(() =>
    readSettings(location.search, [...sections.keys()][0] ?? ''),
  );
  // These three are made in state initialisers so that they outlive a render; a new stack each
  // time would lose the pages that are open.
  const [stack] = useState(() => new PageStack(back));
  const [toast] = useState(() => new KelvoToast());
  const [metrics] = useState(() => new ValueNotifier(deviceMetrics));
  // Starts from the settings of the current render, so several settings that change together
  // belong in one call. Replacing the history entry keeps Back from stepping through old settings,
  // and passing history.state on keeps what is stored with the entry.
  const change = (part: Partial<GallerySettings>) => {
    const next = { ...settings, ...part };
    setSettings(next);
    history.replaceState(history.state, '', writeSettings(next));
  };
  // The address may name a section that doesn't exist; then there is no Demo and the page stays
  // empty.
  const Demo = sections.get(settings.section)?.Demo;
  const [width, height] = devices[settings.device];
  // The toast host takes its metrics from a notifier, not from props, so the size is copied over
  // after a render. Going from phone to landscape sets 844 by 390 and keeps the other fields.
  useEffect(() => {
    metrics.value = { ...metrics.value, width, height };
  }, [metrics, width, height]);

  // The scopes wrap only the device, so the controls keep their own motion and glass. Only the
  // colour scheme covers both.
  return (
    <div className={styles.gallery} style={{ colorScheme: settings.theme }}>
      <nav className={styles.controls}>
        <Choice
          label="Section"
          values={[...sections.keys()]}
          value={settings.section}
          onChange={(section) => {
            // Closes the pages that the old section opened, which would otherwise still lie over
            // the new one.
            stack.popAll();
            change({ section });
          }}
        />
        <Choice
          label="Theme"
          values={themes}
          value={settings.theme}
          onChange={(theme) => change({ theme })}
        />
        <Choice
          label="Device"
          values={deviceNames}
          value={settings.device}
          onChange={(device) => change({ device })}
        />
        <Choice
          label="Glass"
          values={['premium', 'standard', 'minimal'] as const}
          value={settings.glass}
          onChange={(glass) => change({ glass })}
        />
        <Switch
          label="Reduced motion"
          on={settings.reduced}
          onChange={(reduced) => change({ reduced })}
        />
        <Switch
          label="Reduced transparency"
          on={settings.solid}
          onChange={(solid) => change({ solid })}
        />
      </nav>
      <MotionReduceScope reduce={settings.reduced}>
        <ReduceTransparencyScope reduce={settings.solid}>
          <GlassQualityScope quality={settings.glass}>
            <div className={styles.device} style={{ width, height }} data-testid="device">
              <KelvoToastHost toast={toast} metrics={metrics}>
                <PageStackView
                  stack={stack}
                  root={
                    <div className={styles.page}>{Demo && <Demo key={settings.section} />}</div>
                  }
                />
              </KelvoToastHost>
            </div>
          </GlassQualityScope>
        </ReduceTransparencyScope>
      </MotionReduceScope>
    </div>
  );
}

/**
 * Each option's value is its own text, and these texts are the given values, so what the select
 * reports is a T and the cast holds.
 */
function Choice<T extends string>({
  label,
  values,
  value,
  onChange,
}: {
  label: string;
  values: readonly T[];
  value: T;
  onChange: (value: T) => void;
}) {
  return (
    <label>
      {label}
      <select value={value} onChange={(event) => onChange(event.target.value as T)}>
        {values.map((one) => (
          <option key={one}>{one}</option>
        ))}
      </select>
    </label>
  );
}

/**
 * The box is controlled: it shows `on`, and a click shows only once the owner has taken the change
 * over.
 */
function Switch({
  label,
  on,
  onChange,
}: {
  label: string;
  on: boolean;
  onChange: (on: boolean) => void;
}) {
  return (
    <label>
      <input type="checkbox" checked={on} onChange={(event) => onChange(event.target.checked)} />
      {label}
    </label>
  );
}

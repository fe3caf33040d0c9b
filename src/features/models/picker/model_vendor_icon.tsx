import { useEffect, useState, useSyncExternalStore } from 'react';
import { useProvider } from '../../../core/use_provider';
import { useRead } from '../../../core/use_value';
import { modelVendors } from '../../../data/models/model_providers';
import { ArriveFade } from '../../../motion/arrive_fade';
import { systemSetting } from '../../../motion/system_setting';
import { type ModelVendorCatalog, vendorOf } from '../../../protocol/model_vendor';
import styles from './model_vendor_icon.module.css';

/** The logo of whoever makes a model; one of a single colour has that of the text. A cube stands for the others. */
export function ModelVendorIcon({
  vendorId,
  size,
}: {
  vendorId: string | undefined;
  size: number;
}) {
  const vendors = useProvider(modelVendors);
  const phase = useRead(vendors, (vendors) => vendors.phase);
  const catalog = useRead(vendors, (vendors) => vendors.catalog);
  const arrivedLate = useRead(vendors, (vendors) => vendors.arrivedLate);
  const isSettled = phase === 'ready' || phase === 'failed';
  const [hasWaited] = useState(!isSettled);
  useEffect(() => vendors.retryIfFailed(), [vendors]);
  return (
    <span className={styles.icon} style={{ width: size, height: size }} aria-hidden="true">
      {isSettled && (
        <ArriveFade arrive={hasWaited && arrivedLate}>
          <Logo catalog={catalog} vendorId={vendorId} />
        </ArriveFade>
      )}
    </span>
  );
}

function Logo({
  catalog,
  vendorId,
}: {
  catalog: ModelVendorCatalog | undefined;
  vendorId: string | undefined;
}) {
  const dark = useSyncExternalStore(systemDark.listen, isDark);
  const [broken, setBroken] = useState<string>();
  const logo = resolveLogo(catalog, vendorId, dark);
  if (!logo || logo.svg === broken) return <Cube />;
  const src = imageOf(logo.svg, dark);
  // As an image it can do nothing but be seen. As a mask it would not tell when it is broken.
  const image = (
    <img src={src} alt="" draggable={false} onError={() => setBroken(logo.svg)} key={src} />
  );
  return logo.mono ? (
    <span className={styles.mono} style={{ maskImage: `url("${src}")` }}>
      {image}
    </span>
  ) : (
    image
  );
}

/** What to draw for a vendor; nothing for one that the catalogue does not know. */
function resolveLogo(
  catalog: ModelVendorCatalog | undefined,
  vendorId: string | undefined,
  dark: boolean,
): { svg: string; mono: boolean } | undefined {
  const vendor = catalog && vendorOf(catalog, vendorId);
  if (!vendor) return undefined;
  const { mono, svg, svgDark } = vendor;
  return { svg: (dark && svgDark) || svg, mono };
}

/** An image knows neither the colour of the text around it nor, without its namespace, that it is one. */
function imageOf(svg: string, dark: boolean): string {
  const named = svg.includes('xmlns=')
    ? svg
    : svg.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"');
  const coloured = named.replaceAll('currentColor', dark ? '#ffffffe0' : '#000000d9');
  return `data:image/svg+xml,${encodeURIComponent(coloured)}`;
}

const systemDark = systemSetting('(prefers-color-scheme: dark)');

/** The member may have chosen a theme for the app alone. */
function isDark(): boolean {
  const { theme } = document.documentElement.dataset;
  return theme === 'dark' || (theme !== 'light' && systemDark.read());
}

function Cube() {
  return (
    <svg className={styles.cube} viewBox="0 0 24 24" fill="currentColor" aria-hidden="true">
      <path opacity={0.55} d="M12 2.6 20.6 7.3 12 12 3.4 7.3Z" />
      <path opacity={0.8} d="M2.9 8.3 11.4 13v8.7L2.9 17Z" />
      <path d="M21.1 8.3 12.6 13v8.7L21.1 17Z" />
    </svg>
  );
}

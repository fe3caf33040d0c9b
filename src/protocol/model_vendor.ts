import {
  flag,
  listedOnlyIf,
  optionalNonEmptyText,
  type RecordOf,
  reads,
  record,
  text,
} from '../core/record';
import type { JsonMap } from '../core/wire_json';

export const ModelVendorView = listedOnlyIf(
  record({
    id: text(),
    name: text(),
    /** The icon is drawn in the colour of the text around it. */
    mono: flag(),
    /** The icon as SVG text. */
    svg: text(),
    /** The icon for the dark theme, where it differs. */
    svgDark: optionalNonEmptyText(),
  }),
  (vendor) => vendor.id !== '' && vendor.svg !== '',
);
export type ModelVendorView = RecordOf<typeof ModelVendorView>;

export const ModelVendorCatalog = record({
  version: text(),
  /** By vendor id. */
  vendors: reads<ReadonlyMap<string, ModelVendorView>>(
    (value) => new Map(ModelVendorView.listFromJson(value).map((vendor) => [vendor.id, vendor])),
  ),
});
export type ModelVendorCatalog = RecordOf<typeof ModelVendorCatalog>;

/** The catalogue as `ModelVendorCatalog.fromJson` reads it back. */
export function catalogToJson(catalog: ModelVendorCatalog): JsonMap {
  return { version: catalog.version, vendors: [...catalog.vendors.values()] };
}

export function vendorOf(
  catalog: ModelVendorCatalog,
  vendorId: string | undefined,
): ModelVendorView | undefined {
  return vendorId === undefined ? undefined : catalog.vendors.get(vendorId);
}

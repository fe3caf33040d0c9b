import {
  flag,
  integer,
  listedOnlyIf,
  optionalFlag,
  optionalInteger,
  optionalText,
  type RecordOf,
  record,
  text,
} from '../core/record';

/** A device of the member on which agents can run. */
export const DeviceView = listedOnlyIf(
  record({
    deviceId: text(),
    deviceName: text(),
    online: flag(),
    lastSeenAt: integer(),
    /** The data folder on the device. */
    dataDirPath: optionalText(),
    selfOnline: optionalFlag(),
    agentCount: optionalInteger(),
    hasGuide: optionalFlag(),
  }),
  ({ deviceId }) => deviceId !== '',
);
export type DeviceView = RecordOf<typeof DeviceView>;

import { KeptEdits } from '../kept_edits';

/** What members have not saved, on a device whose storage is `stored`. */
export function testKeptEdits(stored = new Map<string, string>()): KeptEdits {
  return new KeptEdits({
    put: (id, text) => void (text ? stored.set(id, text) : stored.delete(id)),
    load: async () => new Map(stored),
    clearOnLogout: async () => {},
  });
}

import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsShown } from '../../../core/use_is_shown';
import { useOwned } from '../../../core/use_owned';
import { useProvider } from '../../../core/use_provider';
import { useRead, useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import { useNewsOf } from '../../../data/people/use_news_of';
import type { OrgSummaryLite } from '../../../protocol/organisation';
import { OwnSignature } from '../account/own_signature';
import { compactDefault } from '../auto_compact/compact_default';
import { deviceDeletions } from '../devices/device_deletions';
import type { MePageKind } from '../me_pages';

/** The values at the end of some rows are set on these pages. */
const valuePages: readonly MePageKind[] = ['autoCompact', 'devices'];

/** What the tab shows besides the sign-in, read when it is first visited. What cannot be read stays away. */
export function useMeFacts() {
  const client = useProvider(DataProviders.restClient);
  const contacts = useProvider(DataProviders.contactsRepository);
  const auth = useProvider(DataProviders.authStore);
  const isShown = useIsShown();
  const signature = useOwned(
    () =>
      new OwnSignature(async () => {
        const { memberId = '', name, avatar } = auth.value;
        const { user, signature = '' } = await client.fetchUserDetail(memberId);
        const { value: now } = auth;
        // What has changed here meanwhile is newer.
        if (now.memberId === memberId && now.name === name && now.avatar === avatar) {
          auth.applyUserUpdated({ id: memberId, displayName: user.name, avatar: user.avatar });
        }
        return signature;
      }, auth.value.signature || undefined),
  );
  const signatureText = useValue(signature);
  useEffect(() => {
    if (signatureText !== undefined) auth.keep({ signature: signatureText });
  }, [auth, signatureText]);
  const compact = useProvider(compactDefault);
  const [deviceCount, setDeviceCount] = useState<number>();

  const reads = useRef(0);
  const readValues = () => {
    reads.current += 1;
    const { current: read } = reads;
    const { value: before } = compact;
    const isNewest = () => read === reads.current;
    take(client.getMyAutoCompact({ limit: 1 }), ({ defaultPct }) => {
      // What the member has chosen meanwhile is newer.
      if (isNewest() && compact.value === before) compact.value = defaultPct;
    });
    take(client.listDevices(), ({ length }) => isNewest() && setDeviceCount(length));
  };
  const memberId = useRead(auth, ({ value }) => value.memberId);
  const keepOrgs = (orgs: readonly OrgSummaryLite[]) => {
    if (auth.value.memberId === memberId) auth.keep({ orgNames: namesOf(orgs) });
  };
  const readAll = useEffectEvent(() => {
    if (!memberId) return;
    if (contacts.loaded) keepOrgs(contacts.orgs);
    else take(client.listMyOrgs(), keepOrgs);
    take(signature.load(), () => {});
    readValues();
  });
  useEffect(() => readAll(), []);
  const deletions = useProvider(deviceDeletions);
  const readAgain = useEffectEvent(() => readValues());
  useEffect(() => deletions.listen(() => readAgain()), [deletions]);
  useNewsOf(memberId, () => Promise.all([signature.load(), client.listMyOrgs().then(keepOrgs)]));

  const pageLeft = (kind: MePageKind) => {
    if (isShown() && valuePages.includes(kind)) readValues();
  };
  const compactPercent = useValue(compact);
  return { signature, compactPercent, deviceCount, pageLeft };
}

function take<T>(reply: Promise<T>, use: (value: T) => void): void {
  reply.then(use, () => {});
}

function namesOf(orgs: readonly OrgSummaryLite[]): string {
  const gone: readonly (string | undefined)[] = ['dissolved', 'deleted'];
  const names = orgs
    .filter(({ status }) => !gone.includes(status))
    .flatMap(({ name }) => name || []);
  return names.join('、');
}

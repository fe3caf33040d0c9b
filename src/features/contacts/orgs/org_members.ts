/*
 * Follows an organisation's member walk and hands its state to the page as a plain value. One
 * effect copies each change of the walk into a notifier and times the opening; the other asks for
 * the read, and asks again when a count changes.
 */
import { useEffect, useState } from 'react';
import { ValueNotifier } from '../../../core/notifier';
import { useProvider } from '../../../core/use_provider';
import { useValue } from '../../../core/use_value';
import * as DataProviders from '../../../data/data_providers';
import type { OrgMemberWalk } from '../../../data/people/org_member_walk';
import type { OrgSummaryLite } from '../../../protocol/organisation';

const nobody: ReadonlySet<string> = new Set();

/** The organisation's members as far as they are loaded, read again when their number changes. */
export function useOrgMembers({ id, memberCount, deptCount }: OrgSummaryLite) {
  const contacts = useProvider(DataProviders.contactsRepository);
  const timing = useProvider(DataProviders.pageTiming);
  const reads = useProvider(DataProviders.steadyReads);
  const [walk] = useState(() => contacts.orgWalk(id));
  const [shown] = useState(() => new ValueNotifier({ ...read(walk), arrivals: nobody }));
  useEffect(() => {
    const mark = timing.begin('org.open');
    const update = () => {
      // Arrivals add up and are not replaced, so a member once marked keeps the same wrapper on
      // the page and its row is not mounted anew.
      const arrivals = new Set([...shown.value.arrivals, ...walk.takeArrivals()]);
      shown.value = { ...read(walk), arrivals };
      if (walk.loaded) mark?.end();
      else if (walk.failed) mark?.cancel();
    };
    // The walk may hold members already, so its present state is taken before the first change is
    // heard.
    update();
    const stop = walk.listen(update);
    return () => {
      mark?.cancel();
      stop();
    };
  }, [walk, shown, timing]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the counts tell of other members.
  useEffect(() => {
    void reads.readFor(walk, async () => {
      await contacts.enterOrgWalk(id);
      // enterOrgWalk can settle although the walk failed; the error tells readFor so.
      if (walk.failed) throw new Error('not all could be read');
    });
    return () => reads.stopTrying(walk);
  }, [contacts, reads, walk, id, memberCount, deptCount]);
  return { ...useValue(shown), walk };
}

/**
 * The walk stays the same object throughout, so its fields are copied into a new one for each
 * update.
 */
function read({ sections, loaded, failed, done }: OrgMemberWalk) {
  return { sections, loaded, failed, done };
}

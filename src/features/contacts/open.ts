import type { Listenable } from '../../core/notifier';
import { ViewOnDemand } from '../../widgets/on_demand';

export interface ContactsTabProps {
  /** The member tapped the tab of the open list. */
  readonly scrollToTopSignal: Listenable;
}

/** The tab with the people around the member, for `OnDemand`. */
export const contactsTab = new ViewOnDemand<ContactsTabProps>(async () => {
  const { ContactsTabPage } = await import('./tab/contacts_tab_page');
  return ContactsTabPage;
});

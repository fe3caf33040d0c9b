/*
 * Gives the name of the project's organization, read again as contacts change, or a general label
 * when the name or the id is lacking.
 */
import { useProvider } from '../../core/use_provider';
import { useRead } from '../../core/use_value';
import * as DataProviders from '../../data/data_providers';

/** Whose project it is. */
export function useOwnerName(orgId: string | undefined): string {
  const contacts = useProvider(DataProviders.contactsRepository);
  const orgName = useRead(contacts.changes, () => orgId && contacts.orgNameOf(orgId));
  return orgId ? orgName || '企业项目' : '个人项目';
}

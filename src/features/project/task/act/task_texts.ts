import { type Provider, provider } from '../../../../core/providers';
import * as DataProviders from '../../../../data/data_providers';
import { keptEdits } from '../../../../data/kept_edits';

/** One text in the device's storage, where it waits for the member to come back. */
export interface KeptText {
  read(): Promise<string | undefined>;
  /** An empty text is none. */
  write(text: string): void;
}

/** What members write about tasks. A text belongs to who was signed in when it was asked for: later it takes nothing. */
export const taskTexts: Provider<{ of(id: string): KeptText }> = provider('taskTexts', (ref) => {
  const edits = ref.get(keptEdits);
  let signIn = {};
  const onLogout = () => {
    signIn = {};
  };
  ref.onDispose(ref.get(DataProviders.projectNews).logouts.listen(onLogout));
  return {
    of: (id) => {
      const own = signIn;
      return {
        read: () => edits.of(id),
        write: (text) => {
          if (own !== signIn) return;
          if (text) edits.keep(id, text);
          else edits.forget(id);
        },
      };
    },
  };
});
